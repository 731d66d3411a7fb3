// Which node the wallet reads the chain from, and whether it could read from this one.
import '../../i18n/en/pages';
import { useT } from '../../i18n/translate';
import { trimTrailingZeros } from '../../ledger/amounts';
import type { NodePreset, NodeStatus, WalletdStatus } from '../../platform/desktopHostMessages';
import { BALANCE_MASK, useHideBalances } from '../../stores/hideBalances';
import { Button } from '../../ui/Button';
import { LinkButton } from '../../ui/LinkButton';
import { Pair, Pairs } from '../../ui/Pairs';
import { Status } from '../../ui/Status';
import { canServeWallet, oneDecimal, sourceText, walletWarnings } from './nodeModel';

interface WalletConnectionProps {
  node: NodeStatus;
  wallet: WalletdStatus;
  /** The node's. */
  preset: NodePreset | undefined;
  /** Nothing else runs. */
  idle: boolean;
  /**
   * A change of source is under way. It marks whichever of the two source buttons is on screen as
   * busy, for both directions.
   */
  attaching: boolean;
  /** Has the wallet read from this node, or from the public one. */
  onRead: (source: 'local' | 'remote') => void;
  onLogs: () => void;
}

/**
 * At most one of the two source buttons is on screen: canServeWallet is false as soon as
 * node_source is 'local', which is the very condition for the button back to the public node. With
 * a remote or custom source and a node that isn't ready, neither appears and the warnings tell
 * why. The warnings' texts serve as React keys, so two warnings in one list must not read the
 * same.
 */
export function WalletConnection({ node, wallet, preset, idle, attaching, onRead, onLogs }: WalletConnectionProps) {
  const t = useT();
  return (
    <section className="doing stack stack-close">
      <WalletFigures wallet={wallet} />
      {walletWarnings(node, wallet, preset).map((warning) => (
        <p key={warning} className="note">
          {warning}
        </p>
      ))}
      {canServeWallet(node, wallet, preset) && (
        <>
          <p className="note">{t('nodeRunner.walletSeparate')}</p>
          <Button kind="primary" busy={attaching} disabled={!idle} onClick={() => onRead('local')}>
            {t(attaching ? 'nodeRunner.connecting' : 'nodeRunner.useThisNode')}
          </Button>
        </>
      )}
      {wallet.node_source === 'local' && (
        <Button busy={attaching} disabled={!idle} onClick={() => onRead('remote')}>
          {t('nodeRunner.usePublicNode')}
        </Button>
      )}
      <span className="helpers">
        <LinkButton onClick={onLogs}>{t('nodeRunner.viewWalletLogs')}</LinkButton>
      </span>
    </section>
  );
}

/**
 * Shows the wallet's own readings, whatever the local node is doing. A missing figure becomes a
 * dash, while a zero is shown as a figure: a scan at 0 reads "0.0%", one not yet reported reads
 * "—".
 */
function WalletFigures({ wallet }: { wallet: WalletdStatus }) {
  const t = useT();
  const isHidden = useHideBalances();
  // node_connected has three cases. True together with running gives the ready tone; false gives
  // the stale tone and the reconnecting text; undefined gives the stale tone too, but with the
  // plain source name, since nothing has failed yet.
  const { running, node_connected, scanning_progress, balance, node_rpc } = wallet;
  // Used alone or set into the reconnecting text. The balance below is masked only when there is
  // one, so the dash still tells a hidden balance from an unknown one.
  const source = sourceText(wallet);
  return (
    <>
      <div className="between">
        <h2 className="label">{t('nodeRunner.walletConnection')}</h2>
        <Status tone={running && node_connected ? 'ready' : 'stale'}>
          {node_connected === false ? t('nodeRunner.reconnecting', { source }) : source}
        </Status>
      </div>
      <Pairs>
        <Pair label={t('nodeRunner.metricWalletScan')}>
          <bdi className="num">{scanning_progress === undefined ? '—' : `${oneDecimal(scanning_progress)}%`}</bdi>
        </Pair>
        <Pair label={t('nodeRunner.metricBalance')}>
          <bdi className="num">
            {balance === undefined ? '—' : t('nodeRunner.balanceVesh', { balance: isHidden ? BALANCE_MASK : trimTrailingZeros(String(balance)) })}
          </bdi>
        </Pair>
        <Pair label={t('nodeRunner.metricRpc')}>
          <bdi className="code">{node_rpc ?? '—'}</bdi>
        </Pair>
      </Pairs>
    </>
  );
}
