import type { ReactNode } from 'react';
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

/** For recovery phrases and keys. No browser service may see what is typed: spell checking sends it away. */
export function SeedTextArea(props: SeedTextAreaProps) {
  return <TextArea {...props} code rows={3} data-diag-private />;
}

/** As it is kept, whatever the keyboard made of it: phones begin with a capital. */
export function typedSeed(text: string): string {
  return text.trim().toLowerCase().split(/\s+/).join(' ');
}
