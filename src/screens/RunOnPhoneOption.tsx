import { type FormEvent, useState } from 'react';
import '../i18n/en/screens';
import { useT } from '../i18n/translate';
import {
  embeddedBackupNode,
  embeddedChainFilesUrl,
  embeddedFastSync,
  embeddedPrimaryNode,
  embeddedTor,
  embeddedUsingBackup,
  isPublicVeshNode,
} from '../stores/phoneServiceSettings';
import { Button } from '../ui/Button';
import { Hint, TextField } from '../ui/Field';
import { Switch } from '../ui/Switch';
import { ConnectionOption } from './ConnectionOption';
import type { PhoneChoice } from './connectTo';
import { FastSyncFields, isSoundFastSync, shownFastSync } from './FastSyncFields';

interface RunOnPhoneOptionProps {
  active?: boolean | undefined;
  busy: boolean;
  starting: boolean;
  tag: string | undefined;
  onStart: (choice: PhoneChoice) => void;
}

/** The wallet service on this phone: the first press shows its settings, the next one starts it. */
export function RunOnPhoneOption({ active, busy, starting, tag, onStart }: RunOnPhoneOptionProps) {
  const t = useT();
  const [open, setOpen] = useState(false);
  const [node, setNode] = useState(embeddedPrimaryNode);
  const [backup, setBackup] = useState(embeddedBackupNode);
  const [tor, setTor] = useState(embeddedTor);
  const [fastSync, setFastSync] = useState(() => shownFastSync({ on: embeddedFastSync(), url: embeddedChainFilesUrl() }));
  const isSound = tor || isSoundFastSync(fastSync);

  const start = () => isSound && onStart({ node: node.trim(), backupNode: backup.trim(), tor, fastSync });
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
        open={open}
        disabled={busy}
        onClick={() => (open ? start() : setOpen(true))}
      />
      {open && (
        <form className="row-body" onSubmit={submit}>
          <TextField
            label={t('runOnPhoneOption.nodeHint')}
            placeholder={t('runOnPhoneOption.nodePlaceholder')}
            code
            disabled={busy}
            value={node}
            onChange={setNode}
          />
          <TextField
            label={t('runOnPhoneOption.backupHint')}
            placeholder={t('runOnPhoneOption.backupPlaceholder')}
            code
            disabled={busy}
            value={backup}
            onChange={setBackup}
            hint={embeddedUsingBackup() && <Hint tone="warn">{t('runOnPhoneOption.onBackupNow')}</Hint>}
          />
          <Switch
            label={t('runOnPhoneOption.torTitle')}
            detail={t('runOnPhoneOption.torDesc')}
            disabled={busy}
            checked={tor}
            onChange={setTor}
          />
          <FastSyncFields
            value={fastSync}
            onChange={setFastSync}
            node={isPublicVeshNode(node) ? 'remote' : 'custom'}
            overTor={tor}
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
