import { type FormEvent, useState } from 'react';
import '../i18n/en/screens';
import { useT } from '../i18n/translate';
import {
  DEFAULT_CHAIN_FILES_URL,
  embeddedBackupNode,
  embeddedChainFilesUrl,
  embeddedFastSync,
  embeddedPrimaryNode,
  embeddedTor,
  embeddedUsingBackup,
  type FastSyncSetting,
  isPublicVeshNode,
  validChainFilesUrl,
} from '../stores/phoneService';
import { Button } from '../ui/Button';
import { Hint, TextField } from '../ui/Field';
import { Switch } from '../ui/Switch';
import { ConnectionOption } from './ConnectionOption';

interface RunOnPhoneOptionProps {
  active?: boolean;
  busy: boolean;
  starting: boolean;
  tag: string;
  onStart: (node: string, tor: boolean, backupNode: string, fastSync: FastSyncSetting) => void;
}

/** The wallet service on this phone: the first press shows its settings, the next one starts it. */
export function RunOnPhoneOption({ active, busy, starting, tag, onStart }: RunOnPhoneOptionProps) {
  const t = useT();
  const [open, setOpen] = useState(false);
  const [node, setNode] = useState(embeddedPrimaryNode);
  const [backup, setBackup] = useState(embeddedBackupNode);
  const [tor, setTor] = useState(embeddedTor);
  const [fast, setFast] = useState(embeddedFastSync);
  const [url, setUrl] = useState(() => embeddedChainFilesUrl() || DEFAULT_CHAIN_FILES_URL);
  const usesFiles = fast && !tor;
  const badUrl = usesFiles && !validChainFilesUrl(url);

  const start = () => onStart(node.trim(), tor, backup.trim(), { on: fast, url });
  function submit(event: FormEvent): void {
    event.preventDefault();
    start();
  }
  function fastHint(): string {
    if (tor) return t('runOnPhoneOption.fastOffTor');
    if (!fast) return t('runOnPhoneOption.fastOff');
    if (badUrl) return t('runOnPhoneOption.fastBadUrl');
    const isDefault = url === DEFAULT_CHAIN_FILES_URL;
    if (isDefault && !isPublicVeshNode(node)) return t('runOnPhoneOption.fastOffOwnNode');
    return t(isDefault ? 'runOnPhoneOption.fastHintDefault' : 'runOnPhoneOption.fastHint');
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
          <Switch
            label={t('runOnPhoneOption.fastTitle')}
            detail={fastHint()}
            disabled={busy || tor}
            data-diag="fast-sync"
            checked={usesFiles}
            onChange={setFast}
          />
          {usesFiles && (
            <TextField
              label={t('runOnPhoneOption.fastUrlLabel')}
              placeholder={t('runOnPhoneOption.fastUrlPlaceholder')}
              code
              disabled={busy}
              value={url}
              onChange={setUrl}
            />
          )}
          <Button type="submit" kind="primary" busy={starting} disabled={busy || badUrl}>
            {t(starting ? 'runOnPhoneOption.starting' : 'runOnPhoneOption.start')}
          </Button>
        </form>
      )}
    </div>
  );
}
