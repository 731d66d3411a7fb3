import { type FormEvent, type ReactNode, useState } from 'react';
import { Button } from '../../ui/Button';
import { TextField } from '../../ui/Field';
import { useTask } from '../../ui/useTask';
import { SHORTEST_PASSPHRASE } from './vaultRules';

interface NewPassphraseProps {
  texts: Record<'passLabel' | 'passPlaceholder' | 'confirmLabel' | 'confirmPlaceholder' | 'minChars' | 'mismatch', string>;
  /** What the button says, idle and at work. */
  submit: [idle: string, busy: string];
  /** The main button of the view is another one. */
  aside?: boolean;
  /** Gives whether it is done with the passphrase: the fields are emptied then. */
  onSubmit: (passphrase: string) => Promise<boolean>;
  children?: ReactNode;
}

/** A passphrase typed twice, for a backup. */
export function NewPassphrase({ texts, submit, aside, onSubmit, children }: NewPassphraseProps) {
  const [passphrase, setPassphrase] = useState('');
  const [again, setAgain] = useState('');
  const { busy, error, run, refuse } = useTask();
  const isShort = passphrase.length < SHORTEST_PASSPHRASE;

  function send(event: FormEvent): void {
    event.preventDefault();
    if (isShort) refuse(texts.minChars);
    else if (passphrase !== again) refuse(texts.mismatch);
    else {
      void run(async () => {
        if (!(await onSubmit(passphrase))) return;
        setPassphrase('');
        setAgain('');
      });
    }
  }

  const type = (set: (text: string) => void) => (text: string) => {
    set(text);
    refuse('');
  };
  const secret = { type: 'password', autoComplete: 'new-password', disabled: busy } as const;
  return (
    <form className="stack" onSubmit={send}>
      <TextField
        {...secret}
        label={texts.passLabel}
        placeholder={texts.passPlaceholder}
        value={passphrase}
        onChange={type(setPassphrase)}
        error={isShort && error}
      />
      <TextField
        {...secret}
        label={texts.confirmLabel}
        placeholder={texts.confirmPlaceholder}
        value={again}
        onChange={type(setAgain)}
        error={!isShort && error}
      />
      <Button type="submit" kind={aside ? undefined : 'primary'} busy={busy} disabled={!passphrase}>
        {submit[busy ? 1 : 0]}
      </Button>
      {children}
    </form>
  );
}
