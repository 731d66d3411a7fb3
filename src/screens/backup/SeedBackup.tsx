// A new wallet opens only when its phrase has been written down.
import { useState } from 'react';
import { isSeedHex } from '../../custody/signer';
import { appLockEnabled } from '../../custody/vault';
import '../../i18n/en/app-send';
import '../../i18n/en/app-wallet';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import { Address } from '../../ui/Address';
import { BackButton } from '../../ui/BackButton';
import { Button } from '../../ui/Button';
import { Choice } from '../../ui/Choice';
import { Cover } from '../../ui/Cover';
import { ErrorText, Hint } from '../../ui/Field';
import { Rows, SettingsRow } from '../../ui/Rows';
import { takeFocus } from '../../ui/takeFocus';
import { useTask } from '../../ui/useTask';
import { Words } from '../../ui/Words';
import { makeQuiz, passes, type Question } from './backupQuiz';
import { CopyButton } from '../../ui/CopyButton';
import { DeviceSeedBackup } from './DeviceSeedBackup';
import './SeedBackup.css';

interface SeedBackupProps {
  /** A phrase, or an older wallet's key. */
  seed: string;
  address: string;
  /** Fails when the wallet can't be opened with it. */
  onDone: () => Promise<void>;
}

export function SeedBackup(props: SeedBackupProps) {
  // Should the wallet turn out to have another phrase, nobody must go on with the first one's words.
  return isSeedHex(props.seed) ? <LegacySeed {...props} /> : <PhraseBackup key={props.seed} {...props} />;
}

function PhraseBackup({ seed, address, onDone }: SeedBackupProps) {
  const t = useT();
  const [words] = useState(() => seed.trim().split(/\s+/));
  const [revealed, setRevealed] = useState(false);
  const [checking, setChecking] = useState(false);
  // Looking at the phrase again does not bring easier questions.
  const [quiz] = useState(() => makeQuiz(words));
  const [answers, setAnswers] = useState<(string | undefined)[]>([]);
  if (checking) {
    const back = () => setChecking(false);
    return <PhraseQuiz words={words} quiz={quiz} answers={answers} onAnswer={setAnswers} onDone={onDone} onBack={back} />;
  }

  return (
    <main className="page split">
      <section className="stack">
        <div className="stack stack-close">
          <h1 className="title" ref={takeFocus}>
            {t('seedBackup.title')}
          </h1>
          <Hint tone="warn">{t('seedBackup.warn')}</Hint>
        </div>
        {revealed ? (
          <Words words={words} />
        ) : (
          <Cover label={t('seedBackup.reveal')} onReveal={() => setRevealed(true)}>
            <Words words={words} inert />
          </Cover>
        )}
      </section>
      <section className="stack doing">
        <div className="between">
          <p className="label">{t('seedBackup.writeOnPaper')}</p>
          <CopyButton text={seed} labels={[t('seedBackup.copyPhrase'), t('seedBackup.copied')]} />
        </div>
        <Button kind="primary" disabled={!revealed} onClick={() => setChecking(true)}>
          {t('seedBackup.written')}
        </Button>
        <Rows>
          <SettingsRow title={t('seedBackup.alsoFile')}>
            <DeviceSeedBackup aside />
            <p className="label">{t('seedBackup.addressLabel')}</p>
            <Address>{address}</Address>
          </SettingsRow>
        </Rows>
      </section>
    </main>
  );
}

interface PhraseQuizProps {
  words: readonly string[];
  quiz: readonly Question[];
  answers: readonly (string | undefined)[];
  onAnswer: (answers: (string | undefined)[]) => void;
  onDone: () => Promise<void>;
  onBack: () => void;
}

function PhraseQuiz({ words, quiz, answers, onAnswer, onDone, onBack }: PhraseQuizProps) {
  const t = useT();
  const { busy, error, run, refuse } = useTask();
  const isComplete = quiz.every((_, asked) => answers[asked]);

  const pick = (asked: number, word: string) => {
    onAnswer(quiz.map((_, place) => (place === asked ? word : answers[place])));
    refuse('');
  };
  const confirm = () => (passes(words, quiz, answers) ? void run(onDone) : refuse(t('seedBackup.quizErr')));
  return (
    <main className="page split" data-diag-private>
      <section className="stack">
        <div className="stack stack-close">
          <h1 className="title" ref={takeFocus}>
            {t('seedBackup.verifyTitle')}
          </h1>
          <p className="quiet">{t('seedBackup.verifyIntro')}</p>
        </div>
        {quiz.map(({ place, choices }, asked) => {
          const label = t('seedBackup.wordN', { n: place + 1 });
          return (
            <div key={place} className="stack stack-close">
              <p className="label">{label}</p>
              <Choice
                label={label}
                options={choices.map((word) => ({ value: word, label: word }))}
                value={answers[asked]}
                onChange={(word) => pick(asked, word)}
              />
            </div>
          );
        })}
      </section>
      <section className="stack doing">
        <div className="quiz-line" role="status">
          {error ? <ErrorText quiet>{error}</ErrorText> : !isComplete && <p className="note">{t('seedBackup.fillAllBlanks')}</p>}
        </div>
        <Button kind="primary" busy={busy} disabled={!isComplete} onClick={confirm}>
          {t('seedBackup.confirmOpen')}
        </Button>
        <BackButton onClick={onBack}>{t('seedBackup.showAgain')}</BackButton>
        {!appLockEnabled() && (
          <p className="note">
            <RichText of="appLockSetting.offIntro" />
          </p>
        )}
      </section>
    </main>
  );
}

function LegacySeed({ seed, address, onDone }: SeedBackupProps) {
  const t = useT();
  const { busy, error, run } = useTask();
  return (
    <main className="page narrow" data-diag-private>
      <h1 className="title" ref={takeFocus}>
        {t('seedBackup.legacyTitle')}
      </h1>
      <Hint tone="warn">{t('seedBackup.legacyWarn')}</Hint>
      <DeviceSeedBackup aside />
      <p className="label">{t('seedBackup.addressLabel')}</p>
      <Address>{address}</Address>
      <div className="between">
        <p className="label">{t('seedBackup.seedLabel')}</p>
        <CopyButton text={seed} labels={[t('seedBackup.copySeed'), t('seedBackup.copied')]} />
      </div>
      <Address>{seed}</Address>
      {error && <ErrorText>{error}</ErrorText>}
      <Button kind="primary" busy={busy} onClick={() => void run(onDone)}>
        {t('seedBackup.openWallet')}
      </Button>
    </main>
  );
}
