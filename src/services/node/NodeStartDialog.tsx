/*
 * Lets the user pick a preset for the local node, decide whether peers may connect in, and then
 * start it. It keeps no state of its own: the preset and the switch come in as props, and each
 * change goes out through a callback, so the owner has to pass the new value back for it to show.
 * The texts below the switch follow its value, and the run button follows both the preset and the
 * wallet's current node.
 */
import '../../i18n/en/pages';
import { RichText } from '../../i18n/RichText';
import { type MessageKey, useT } from '../../i18n/translate';
import type { NodePreset } from '../../platform/desktopHostMessages';
import { LOCAL_NODE_P2P_PORT, LOCAL_NODE_RPC_PORT } from '../../platform/ports';
import { Button } from '../../ui/Button';
import { ErrorText } from '../../ui/Field';
import { RadioRows } from '../../ui/RadioRows';
import { Sheet } from '../../ui/Sheet';
import { Switch } from '../../ui/Switch';
import { Explained } from '../Explained';

interface NodeStartDialogProps {
  preset: NodePreset;
  onPreset: (preset: NodePreset) => void;
  publicP2p: boolean;
  onPublicP2p: (on: boolean) => void;
  /** The wallet reads the chain from this node. */
  walletUsesLocal: boolean;
  /**
   * Undefined or empty leaves the line about the chain data out of the foot.
   */
  dataDir: string | undefined;
  busy: boolean;
  /**
   * An empty string shows no error line.
   */
  error: string;
  onClose: () => void;
  onRun: () => void;
}

/**
 * Each entry holds the value reported to onPreset, then the message keys for its name and its
 * explanation. The order here is the order of the rows.
 */
const PRESETS: readonly [NodePreset, name: MessageKey, note: MessageKey][] = [
  ['mining', 'nodeStartDialog.mining', 'nodeStartDialog.miningNote'],
  ['shielded', 'nodeStartDialog.shielded', 'nodeStartDialog.shieldedNote'],
  ['archival', 'nodeStartDialog.archive', 'nodeStartDialog.archiveNote'],
];

export function NodeStartDialog(props: NodeStartDialogProps) {
  const { preset, onPreset, publicP2p, onPublicP2p, walletUsesLocal, dataDir, busy, error, onClose, onRun } = props;
  const t = useT();
  // A mining node is never offered to the wallet (canServeWallet refuses that preset), so one
  // can't be started while the wallet reads from the local node. This disables the run button and
  // shows the reason, while the rows stay usable: picking 'shielded' or 'archival' clears it at
  // once.
  const conflicts = preset === 'mining' && walletUsesLocal;
  const port = LOCAL_NODE_P2P_PORT;
  // While busy, the cancel button is disabled and the sheet is locked as well, so the dialog stays
  // up until the start has ended either way.
  const foot = (
    <>
      {dataDir && (
        <p className="note">
          <RichText of="nodeStartDialog.chainData" values={{ dir: dataDir }} />
        </p>
      )}
      <div className="sheet-keys">
        <Button disabled={busy} onClick={onClose}>
          {t('nodeStartDialog.cancel')}
        </Button>
        <Button kind="primary" busy={busy} disabled={conflicts} onClick={onRun}>
          {t(busy ? 'nodeStartDialog.starting' : 'nodeStartDialog.runNode')}
        </Button>
      </div>
    </>
  );
  return (
    <Sheet
      scope="node-start"
      title={t('nodeStartDialog.title')}
      subtitle={t('nodeStartDialog.eyebrow')}
      closeLabel={t('nodeStartDialog.closeAria')}
      locked={busy}
      onClose={onClose}
      foot={foot}
    >
      <RadioRows
        label={t('nodeStartDialog.modeAria')}
        options={PRESETS.map(([value, name, note]) => ({ value, text: <Explained name={t(name)} note={t(note)} /> }))}
        value={preset}
        onChange={onPreset}
      />
      {conflicts && <ErrorText>{t('nodeStartDialog.miningConflict')}</ErrorText>}
      {error && <ErrorText>{error}</ErrorText>}
      <Switch
        label={t('nodeStartDialog.inbound')}
        detail={t('nodeStartDialog.inboundNote', { port })}
        checked={publicP2p}
        onChange={onPublicP2p}
      />
      <div className="stack stack-close">
        <p>{t(publicP2p ? 'nodeStartDialog.firewallSetup' : 'nodeStartDialog.noFirewall')}</p>
        <p className="note">{publicP2p ? t('nodeStartDialog.firewallPublic', { port }) : t('nodeStartDialog.firewallPrivate')}</p>
        <p className="note">{t('nodeStartDialog.rpcPrivate', { port: LOCAL_NODE_RPC_PORT })}</p>
      </div>
    </Sheet>
  );
}
