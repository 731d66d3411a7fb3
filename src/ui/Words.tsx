import { takeFocusHere } from './takeFocus';
import './Words.css';

const readOut = (words: HTMLElement | null) => void takeFocusHere(words);

interface WordsProps {
  words: readonly string[];
  /** They are covered. Otherwise they were asked for, and are read out. */
  inert?: boolean;
}

/** A recovery phrase, read downwards. Nothing records what is pressed here. */
export function Words({ words, inert = false }: WordsProps) {
  return (
    <ol className="words" inert={inert} ref={inert ? undefined : readOut} data-diag-private>
      {words.map((word, place) => (
        <li key={`${place} ${word}`}>
          <span>{word}</span>
        </li>
      ))}
    </ol>
  );
}
