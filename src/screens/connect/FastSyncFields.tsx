/*
 * Draws the switch and the address field for fast sync, with a hint that tells what the present
 * values lead to. It keeps no state: each change goes to `onChange` as a whole new setting, and
 * the form around it decides when to store it. The default address is stored as '' but shown in
 * full, so `shownFastSync` has to be applied before a stored setting is displayed.
 */
import '../../i18n/en/screens';
import { useT } from '../../i18n/translate';
import type { WalletConfig } from '../../platform/desktopHostMessages';
import {
  DEFAULT_CHAIN_FILES_URL,
  type FastSyncSetting,
  normalizeChainFilesUrl,
  validChainFilesUrl,
} from '../../connection/phoneServiceSettings';
import { TextField } from '../../ui/Field';
import { Switch } from '../../ui/Switch';

/**
 * When off, the address is not checked, so a half-typed one cannot keep the user from turning fast
 * sync off.
 */
export const isSoundFastSync = ({ on, url }: FastSyncSetting) => !on || validChainFilesUrl(url);

/** What the fields show of a stored setting. */
export const shownFastSync = ({ on, url }: FastSyncSetting): FastSyncSetting => ({ on, url: url || DEFAULT_CHAIN_FILES_URL });

interface FastSyncFieldsProps {
  value: FastSyncSetting;
  /**
   * Called on each keystroke, so the address may be incomplete or invalid.
   */
  onChange: (value: FastSyncSetting) => void;
  /** Where the wallet service has its node. With one of the user's own, only files from the user's own address count. */
  node: WalletConfig['mode'];
  overTor?: boolean;
  disabled: boolean;
}

/** Whether the chain comes from files, and from where. */
export function FastSyncFields({ value, onChange, node, overTor = false, disabled }: FastSyncFieldsProps) {
  const t = useT();
  const { on, url } = value;

  // The first reason that applies wins, so the order matters. A 'custom' node with the default
  // address gets the own-node hint, with an own address it gets `fastHint`, and a 'local' node
  // gets the own-node hint for either.
  function hint(): string {
    if (overTor) return t('runOnPhoneOption.fastOffTor');
    if (!on) return t('runOnPhoneOption.fastOff');
    if (!isSoundFastSync(value)) return t('runOnPhoneOption.fastBadUrl');
    const isOwnAddress = normalizeChainFilesUrl(url) !== '';
    if (node === 'local' || (node === 'custom' && !isOwnAddress)) return t('runOnPhoneOption.fastOffOwnNode');
    return t(isOwnAddress ? 'runOnPhoneOption.fastHint' : 'runOnPhoneOption.fastHintDefault');
  }

  // Over Tor the switch shows off and the address is hidden, but `value.on` is left alone, so the
  // user's choice is still there once Tor is off.
  return (
    <>
      <Switch
        label={t('runOnPhoneOption.fastTitle')}
        detail={hint()}
        disabled={disabled || overTor}
        data-diag="fast-sync"
        checked={on && !overTor}
        onChange={(next) => onChange({ on: next, url })}
      />
      {on && !overTor && (
        <TextField
          label={t('runOnPhoneOption.fastUrlLabel')}
          placeholder={t('runOnPhoneOption.fastUrlPlaceholder')}
          code
          inputMode="url"
          disabled={disabled}
          value={url}
          onChange={(next) => onChange({ on, url: next })}
        />
      )}
    </>
  );
}
