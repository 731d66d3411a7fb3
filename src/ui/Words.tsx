import './Words.css';

/** A recovery phrase, read downwards. Nothing records what is pressed here. */
export function Words({ words, inert }: { words: readonly string[]; inert?: boolean }) {
  return (
    <ol className="words" inert={inert} data-diag-private>
      {words.map((word, place) => (
        <li key={`${place} ${word}`}>
          <span>{word}</span>
        </li>
      ))}
    </ol>
  );
}
