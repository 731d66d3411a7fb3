import { type FormEvent, useState } from 'react';
import '../../i18n/en/screens';
import { useT } from '../../i18n/translate';
import {
  embeddedBackupNode,
  embeddedChainFilesUrl,
  embeddedFastSync,
  embeddedPrimaryNode,
  embeddedTor,
  embeddedUsingBackup,
  isPublicVeshNode,
} from '../../connection/phoneServiceSettings';
import type { PhoneChoice } from '../../stores/changeService';
import { Button } from '../../ui/Button';
import { Hint, TextField } from '../../ui/Field';
import { Switch } from '../../ui/Switch';
import { ConnectionOption } from './ConnectionOption';
import { FastSyncFields, isSoundFastSync, shownFastSync } from './FastSyncFields';

interface RunOnPhoneOptionProps {
  active?: boolean | undefined;
  busy: boolean;
  starting: boolean;
  tag: string | undefined;
  onStart: (choice: PhoneChoice) => void;
}

const storedChoice = (): PhoneChoice => ({
  node: embeddedPrimaryNode(),
  backupNode: embeddedBackupNode(),
  tor: embeddedTor(),
  fastSync: shownFastSync({ on: embeddedFastSync(), url: embeddedChainFilesUrl() }),
});

/** The wallet service on this phone: the first press shows its settings, the next one starts it. */
export function RunOnPhoneOption({ active, busy, starting, tag, onStart }: RunOnPhoneOptionProps) {
  const t = useT();
  /** Read when it is opened: other settings may have changed it. */
  const [choice, setChoice] = useState<PhoneChoice>();
  const isSound = choice && (choice.tor || isSoundFastSync(choice.fastSync));

  const start = () => isSound && onStart({ ...choice, node: choice.node.trim(), backupNode: choice.backupNode.trim() });
  function submit(event: FormEvent): void {
    event.preventDefault();
    start();
  }

  return (
    <div>
      <ConnectionOption
        title={t('runOnPhoneOption.title')}
        text={t('runOnPhoneOption.desc')}
        tag={tag}
        active={active}
        open={choice !== undefined}
        disabled={busy}
        onClick={() => (choice ? start() : setChoice(storedChoice()))}
      />
      {choice && (
        <form className="row-body" onSubmit={submit}>
          <TextField
            label={t('runOnPhoneOption.nodeHint')}
            placeholder={t('runOnPhoneOption.nodePlaceholder')}
            code
            disabled={busy}
            value={choice.node}
            onChange={(node) => setChoice({ ...choice, node })}
          />
          <TextField
            label={t('runOnPhoneOption.backupHint')}
            placeholder={t('runOnPhoneOption.backupPlaceholder')}
            code
            disabled={busy}
            value={choice.backupNode}
            onChange={(backupNode) => setChoice({ ...choice, backupNode })}
            hint={embeddedUsingBackup() && <Hint tone="warn">{t('runOnPhoneOption.onBackupNow')}</Hint>}
          />
          <Switch
            label={t('runOnPhoneOption.torTitle')}
            detail={t('runOnPhoneOption.torDesc')}
            disabled={busy}
            checked={choice.tor}
            onChange={(tor) => setChoice({ ...choice, tor })}
          />
          <FastSyncFields
            value={choice.fastSync}
            onChange={(fastSync) => setChoice({ ...choice, fastSync })}
            node={isPublicVeshNode(choice.node) ? 'remote' : 'custom'}
            overTor={choice.tor}
            disabled={busy}
          />
          <Button type="submit" kind="primary" busy={starting} disabled={busy || !isSound}>
            {t(starting ? 'runOnPhoneOption.starting' : 'runOnPhoneOption.start')}
          </Button>
        </form>
      )}
    </div>
  );
}
