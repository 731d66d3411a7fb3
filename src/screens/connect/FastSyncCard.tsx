// Whether the wallet service takes the chain from published files: the desktop host's, or the one on this phone.
import { useEffect, useState } from 'react';
import { whileSwitchingChainSource } from '../../connection/chainSwitch';
import { cachedWalletConfig, fetchWalletConfig, setFastSync, useWalletConfig } from '../../connection/desktopConfig';
import { messageOf } from '../../connection/walletdErrors';
import '../../i18n/en/screens';
import { useT } from '../../i18n/translate';
import { useStored } from '../../platform/useStored';
import type { WalletConfig } from '../../platform/desktopHostMessages';
import { isDesktop } from '../../platform/platformKind';
import { engineIdle } from '../../stores/engineBusy';
import {
  embeddedChainFilesUrl,
  embeddedChosen,
  embeddedFastSync,
  embeddedPrimaryNode,
  embeddedTor,
  type FastSyncSetting,
  isPublicVeshNode,
  normalizeChainFilesUrl,
  setEmbeddedChainFilesUrl,
  setEmbeddedFastSync,
} from '../../connection/phoneServiceSettings';
import { changePhoneService } from '../../stores/phoneService';
import { Button } from '../../ui/Button';
import { ErrorText, Hint } from '../../ui/Field';
import { LinkButton } from '../../ui/LinkButton';
import { useTask } from '../../ui/useTask';
import { FastSyncFields, isSoundFastSync, shownFastSync } from './FastSyncFields';

/** `a` while fast sync is in effect, else `b`. */
export function whenFastSync<Value>(a: Value, b: Value): Value {
  // On the desktop only an explicit false counts as off, so a config that is not yet known, or one
  // without the field, gives `a`. On the phone Tor wins over the stored switch: stored on with Tor
  // on gives `b`.
  const inEffect = isDesktop() ? cachedWalletConfig()?.fast_sync !== false : embeddedFastSync() && !embeddedTor();
  return inEffect ? a : b;
}

/** Whether it is in effect. */
export function useFastSync(): boolean {
  // The result is not used. The call ties the component to the desktop config, so that it renders
  // again when that config arrives or changes.
  useWalletConfig();
  return useStored(isFastSyncOn);
}

/**
 * Defined outside the hook so that `useStored` is handed the same function on every render.
 */
const isFastSyncOn = () => whenFastSync(true, false);

/**
 * Two components instead of one with branches, because each calls its own set of hooks and their
 * order has to stay fixed.
 */
export const FastSyncCard = () => (isDesktop() ? <DesktopFastSyncCard /> : <EngineFastSyncCard />);

function DesktopFastSyncCard() {
  const config = useWalletConfig();
  useEffect(() => {
    fetchWalletConfig().catch(() => {}); // what was known stays
  }, []);

  async function apply({ on, url }: FastSyncSetting): Promise<'applied'> {
    // Has to come before the switch: work under way still needs the running service. The form
    // stays busy during this wait.
    await engineIdle(); // the host starts its wallet service anew
    await whileSwitchingChainSource(() => setFastSync(on, url));
    return 'applied';
  }

  // Until the config is known the form shows on, the default address and a remote node, with
  // everything disabled because `fast_sync` is undefined. A host that never reports the field
  // leaves it in that state.
  return (
    <FastSyncForm
      stored={{ on: config?.fast_sync ?? true, url: config?.chain_files_url ?? '' }}
      node={config?.mode ?? 'remote'}
      unavailable={config?.fast_sync === undefined}
      apply={apply}
    />
  );
}

function EngineFastSyncCard() {
  async function apply(setting: FastSyncSetting): Promise<'applied' | 'saved'> {
    // With the phone's service in use the change goes through `changePhoneService`, whose failure
    // reaches the form as an error. Otherwise there is nothing to restart, so both values are just
    // stored for later.
    if (embeddedChosen()) {
      await changePhoneService({ fastSync: setting });
      return 'applied';
    }
    setEmbeddedFastSync(setting.on);
    setEmbeddedChainFilesUrl(setting.url);
    return 'saved';
  }

  // A node other than the public one counts as 'custom'; 'local' does not occur on this path.
  return (
    <FastSyncForm
      stored={{ on: useStored(embeddedFastSync), url: useStored(embeddedChainFilesUrl) }}
      node={isPublicVeshNode(useStored(embeddedPrimaryNode)) ? 'remote' : 'custom'}
      overTor={useStored(embeddedTor)}
      apply={apply}
    />
  );
}

/**
 * `stored.url` is '' for the default address. `apply` resolves to the word that picks the success
 * message and rejects to have its error shown.
 */
interface FastSyncFormProps {
  stored: FastSyncSetting;
  node: WalletConfig['mode'];
  overTor?: boolean;
  unavailable?: boolean;
  apply: (setting: FastSyncSetting) => Promise<'applied' | 'saved'>;
}

function FastSyncForm({ stored, node, overTor = false, unavailable = false, apply }: FastSyncFormProps) {
  const t = useT();
  // Undefined means the user has changed nothing, and the form then follows `stored`, even when
  // that changes later.
  const [edited, setEdited] = useState<FastSyncSetting>();
  const [done, setDone] = useState<'applied' | 'saved'>();
  const { busy, error, run } = useTask((failure) => t('fastSyncSettings.failed', { error: messageOf(failure) }));
  // Both sides are compared in normalized form. A stored { on: true, url: '' } is shown with the
  // full default address, which normalizes back to '', so an untouched form counts as unchanged
  // and Apply stays disabled.
  const value = edited ?? shownFastSync(stored);
  const url = normalizeChainFilesUrl(value.url);
  const isUnchanged = value.on === stored.on && url === normalizeChainFilesUrl(stored.url);

  return (
    <div className="stack">
      <FastSyncFields value={value} onChange={setEdited} node={node} overTor={overTor} disabled={busy || unavailable} />
      {value.on && url && !overTor && (
        <LinkButton disabled={busy} onClick={() => setEdited(shownFastSync({ on: true, url: '' }))}>
          {t('fastSyncSettings.useDefault')}
        </LinkButton>
      )}
      <Button
        busy={busy}
        disabled={unavailable || overTor || isUnchanged || !isSoundFastSync(value)}
        onClick={() => {
          // Clears the last success message, so that it does not stand beside a new attempt or its
          // error.
          setDone(undefined);
          void run(async () => {
            setDone(await apply({ on: value.on, url }));
            // Reached only when `apply` succeeded. The form then shows the stored setting again,
            // while after a failure the edit stays and can be applied once more.
            setEdited(undefined);
          });
        }}
      >
        {t(busy ? 'fastSyncSettings.applying' : 'fastSyncSettings.apply')}
      </Button>
      <div role="status">{done && <Hint tone="ok">{t(`fastSyncSettings.${done}`)}</Hint>}</div>
      {error && <ErrorText>{error}</ErrorText>}
    </div>
  );
}
