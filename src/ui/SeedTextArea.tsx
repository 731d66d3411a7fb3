import { type ReactNode, useEffect, useState } from 'react';
import '../i18n/en/additions';
import '../i18n/en/start';
import { useT } from '../i18n/translate';
import { TextArea } from './Field';

interface SeedTextAreaProps {
  label: string;
  placeholder: string;
  value: string;
  onChange: (value: string) => void;
  helpers?: ReactNode;
  hint?: ReactNode;
  error?: ReactNode;
}

/**
 * For recovery phrases and keys. No browser service may see what is typed: spell checking sends it away. So the field
 * itself names a word that is misspelt.
 */
export function SeedTextArea(props: SeedTextAreaProps) {
  const [isLeft, setLeft] = useState(false);
  const mistake = useMistake(props.value, isLeft);
  const leaving = { onFocus: () => setLeft(false), onBlur: () => setLeft(true) };
  return <TextArea {...props} {...leaving} error={props.error || mistake} code rows={3} data-diag-private />;
}

function useMistake(text: string, isFinished: boolean): string | undefined {
  const t = useT();
  const [found, setFound] = useState<{ text: string; word: string | undefined; isPhrase: boolean }>();
  const words = text.trim().split(/\s+/);
  // Keys and links are no phrases.
  const mayBePhrase = words.length > 1 && words.every((word) => word.length <= LONGEST_WORD);
  useEffect(() => {
    let isOld = false;
    const look = async () => {
      const { isPhrase, strangeWord } = await import('../ledger/keys');
      if (!isOld) setFound({ text, word: strangeWord(text, isFinished), isPhrase: isPhrase(text) });
    };
    if (mayBePhrase) look().catch(() => {}); // it is checked again before it is used
    return () => {
      isOld = true;
    };
  }, [text, mayBePhrase, isFinished]);

  if (!mayBePhrase || found?.text !== text) return undefined;
  if (found.word) return t('typed.word', { word: found.word });
  // All are words, but not these, or not in this order.
  return isFinished && !found.isPhrase && PHRASE_LENGTHS.has(words.length) ? t('typed.phrase') : undefined;
}

const LONGEST_WORD = 16;
export const PHRASE_LENGTHS: ReadonlySet<number> = new Set([12, 15, 18, 21, 24]);

/** As it is kept, whatever the keyboard made of it: phones begin with a capital. */
export function typedSeed(text: string): string {
  return text.trim().toLowerCase().split(/\s+/).join(' ');
}
