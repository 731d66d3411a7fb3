// Opens the services of this computer to other devices, or shuts them.
import { useState } from 'react';
import '../../i18n/en/pages';
import { useT } from '../../i18n/translate';
import type { HostAccess, SelfHostStatus } from '../../platform/desktopHostMessages';
import { LOCAL_NODE_P2P_PORT, LOCAL_NODE_RPC_PORT } from '../../platform/ports';
import { Button } from '../../ui/Button';
import { ErrorText, Hint, TextField } from '../../ui/Field';
import { RadioRows } from '../../ui/RadioRows';
import { Sheet } from '../../ui/Sheet';
import { Switch } from '../../ui/Switch';
import { Explained } from '../Explained';

interface AccessSheetProps {
  status: SelfHostStatus;
  busy: boolean;
  error: string;
  onClose: () => void;
  /**
   * Gets the whole set of access settings at once, the unchanged ones included.
   */
  onApply: (access: HostAccess) => void;
}

/**
 * The fields are a draft, filled from the status when the sheet mounts. Later readings don't
 * overwrite what the user has entered, and closing drops the draft: the owner mounts the sheet
 * afresh each time, so it starts again from the current settings.
 */
export function AccessSheet({ status, busy, error, onClose, onApply }: AccessSheetProps) {
  const t = useT();
  const [access, setAccess] = useState(status.wallet_access);
  // Kept as text so that the field can be empty or half typed; it becomes a number only on
  // applying.
  const [port, setPort] = useState(String(status.wallet_access_port));
  const [publicUrl, setPublicUrl] = useState(status.wallet_public_url);
  const [nodeLanRpc, setNodeLanRpc] = useState(status.node_lan_rpc);
  const [nodePublicP2p, setNodePublicP2p] = useState(status.node_public_p2p);

  // Compares the draft with the latest status, not with the values at opening. Flipping a switch
  // and flipping it back therefore counts as no change.
  const changesNode = nodeLanRpc !== status.node_lan_rpc || nodePublicP2p !== status.node_public_p2p;
  // The node's two switches can't be applied while it runs, so the apply button is disabled and
  // the hint says to stop the node first. Changes to the wallet's access, port or address alone go
  // through with the node running.
  const mustStopNode = status.node_running && changesNode;
  // An empty or non-numeric port is sent as 0: Number('') is 0, and Number('abc') is NaN, which
  // the fallback turns into 0. The port and public address go along even when the chosen access
  // hides their fields, so choosing 'device' still passes on what they last held.
  const apply = () =>
    onApply({ walletAccess: access, walletAccessPort: Number(port) || 0, walletPublicUrl: publicUrl.trim(), nodeLanRpc, nodePublicP2p });

  // The error stays next to the buttons, and the draft is kept after a failed attempt, so the user
  // can correct a value and apply again.
  const foot = (
    <>
      {mustStopNode && <Hint tone="warn">{t('selfHost.stopBeforeApply')}</Hint>}
      {error && <ErrorText>{error}</ErrorText>}
      <div className="sheet-keys">
        <Button disabled={busy} onClick={onClose}>
          {t('selfHost.cancel')}
        </Button>
        <Button kind="primary" busy={busy} disabled={mustStopNode} onClick={apply}>
          {t(busy ? 'selfHost.applying' : 'selfHost.apply')}
        </Button>
      </div>
    </>
  );
  // Locked while the settings are being applied. The port field shows for 'lan' and 'wan', the
  // public address for 'wan' only, and the firewall hint repeats the port as typed.
  return (
    <Sheet
      scope="host-access"
      title={t('selfHost.walletServiceHeading')}
      subtitle={t('selfHost.networkAccess')}
      closeLabel={t('selfHost.cancel')}
      locked={busy}
      onClose={onClose}
      foot={foot}
    >
      <RadioRows
        label={t('selfHost.accessAria')}
        options={[
          { value: 'device', text: <Explained name={t('selfHost.optDevice')} note={t('selfHost.optDeviceNote')} /> },
          { value: 'lan', text: <Explained name={t('selfHost.optLan')} note={t('selfHost.optLanNote')} /> },
          { value: 'wan', text: <Explained name={t('selfHost.optWan')} note={t('selfHost.optWanNote')} /> },
        ]}
        value={access}
        onChange={setAccess}
      />
      {access !== 'device' && (
        <TextField
          label={t('selfHost.walletPort')}
          inputMode="numeric"
          value={port}
          onChange={setPort}
          hint={access === 'lan' && <Hint tone="warn">{t('selfHost.lanFirewall', { port })}</Hint>}
        />
      )}
      {access === 'wan' && (
        <TextField
          label={t('selfHost.publicUrl')}
          placeholder="https://wallet.example.org"
          code
          value={publicUrl}
          onChange={setPublicUrl}
          hint={<Hint tone="warn">{t('selfHost.wanForward')}</Hint>}
        />
      )}
      <section className="stack stack-close">
        <h3 className="label">{t('selfHost.nodeAccess')}</h3>
        <Switch
          label={t('selfHost.nodeRpcLan')}
          detail={t('selfHost.nodeRpcLanNote', { port: LOCAL_NODE_RPC_PORT })}
          checked={nodeLanRpc}
          onChange={setNodeLanRpc}
        />
        <Switch
          label={t('selfHost.publicP2p')}
          detail={t('selfHost.publicP2pNote', { port: LOCAL_NODE_P2P_PORT })}
          checked={nodePublicP2p}
          onChange={setNodePublicP2p}
        />
      </section>
    </Sheet>
  );
}
