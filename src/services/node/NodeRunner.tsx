// The node that the desktop host runs, and the wallet that may read from it.
import { useState } from 'react';
import { loadDesktopConfig, setNodeSource } from '../../connection/desktopConfig';
import '../../i18n/en/pages';
import { friendlyError } from '../../i18n/serverErrors';
import { useT } from '../../i18n/translate';
import { trimTrailingZeros } from '../../ledger/amounts';
import type { ControlConfig, DownloadProgress, NodePreset, NodeStatus, WalletdStatus } from '../../platform/desktopHostMessages';
import { isDesktop } from '../../platform/platformKind';
import { LOCAL_NODE_P2P_PORT, LOCAL_NODE_RPC_ADDR, LOCAL_NODE_RPC_PORT } from '../../platform/ports';
import { desktopServices } from '../../stores/desktopServices';
import { BALANCE_MASK, useHideBalances } from '../../stores/hideBalances';
import { Button } from '../../ui/Button';
import { ErrorText } from '../../ui/Field';
import { Figure } from '../../ui/Figure';
import { LinkButton } from '../../ui/LinkButton';
import { Notice } from '../../ui/Notice';
import { Pair, Pairs } from '../../ui/Pairs';
import { Reading } from '../../ui/Reading';
import { Scale } from '../../ui/Scale';
import { Status } from '../../ui/Status';
import { count } from '../count';
import { downloadShare, downloadText } from '../downloads';
import { Heading } from '../Heading';
import { useHostEvent, useHostReadings } from '../hostReadings';
import { ServiceLogs } from '../logs/ServiceLogs';
import { NeedsDesktop } from '../NeedsDesktop';
import {
  canServeWallet,
  formatDiskBytes,
  nodeStatusText,
  oneDecimal,
  presetLabel,
  sourceText,
  walletWarnings,
} from './nodeModel';
import { NodeStartDialog } from './NodeStartDialog';

export function NodeRunner() {
  const t = useT();
  if (isDesktop()) return <LocalNode />;
  const [eyebrow, title] = [t('nodeRunner.webEyebrow'), t('nodeRunner.webTitle')];
  return <NeedsDesktop eyebrow={eyebrow} title={title} what={t('nodeRunner.webRequired')} why={t('nodeRunner.webNote')} />;
}

interface NodeReadings {
  config: ControlConfig;
  node: NodeStatus;
  wallet: WalletdStatus;
}

async function readNode(): Promise<NodeReadings> {
  const { config, nodeStatus, walletdStatus } = desktopServices;
  const [now, node, wallet] = await Promise.all([config(), nodeStatus(), walletdStatus()]);
  return { config: now, node, wallet };
}

type Action = 'install' | 'start' | 'stop' | 'attach';

function LocalNode() {
  const t = useT();
  const { readings, failure, refresh } = useHostReadings(readNode, 3_000);
  const [busy, setBusy] = useState<Action>();
  const [error, setError] = useState('');
  const [download, setDownload] = useState<DownloadProgress>();
  useHostEvent('download-progress', setDownload);
  /** What is chosen in the start dialog while it is open. */
  const [start, setStart] = useState<{ preset: NodePreset; publicP2p: boolean }>();
  const [logs, setLogs] = useState<'vesh-node' | 'wallet-engine'>();
  const [stopMovesWallet, setStopMovesWallet] = useState(false);

  const { config, node, wallet } = readings ?? {};
  const installed = config?.components.vesh_node === true;
  const hasUpdate = installed && config.components.vesh_node_update_available;
  const running = node?.running === true;
  const stale = failure !== '';
  const preset = config?.settings.node_preset;

  /** True when it succeeded. */
  async function run(action: Action, work: () => Promise<unknown>): Promise<boolean> {
    setBusy(action);
    setError('');
    try {
      await work();
      await refresh();
      return true;
    } catch (refusal) {
      setError(friendlyError(refusal));
      return false;
    } finally {
      setBusy(undefined);
    }
  }
  const install = () => void run('install', () => desktopServices.install({ vesh: true, bridge: false, kaspa: false }));
  function openStart(): void {
    setError('');
    setStart({ preset: preset || 'mining', publicP2p: config?.settings.node_public_p2p ?? false });
  }
  async function startNode(): Promise<void> {
    if (start && (await run('start', () => desktopServices.startNode(start.preset, start.publicP2p)))) setStart(undefined);
  }
  function stop(): void {
    setStopMovesWallet(wallet?.node_source === 'local');
    void run('stop', async () => {
      await desktopServices.stopNode();
      await loadDesktopConfig(); // the wallet may read from elsewhere now
    });
  }
  function stopText(): string {
    if (busy !== 'stop') return t('nodeRunner.stop');
    const isMoving = stopMovesWallet && (wallet?.node_source === 'local' || wallet?.node_connected !== true);
    return t(isMoving ? 'nodeRunner.movingWalletToPublic' : 'nodeRunner.stoppingNode');
  }

  const installing = busy === 'install';
  const idle = busy === undefined;
  const version = config?.vesh_release || t('nodeRunner.latest');
  return (
    <main className="page">
      {stale && <Notice tone="warn">{t('nodeRunner.stale')}</Notice>}
      {hasUpdate && (
        <Notice>
          <p>
            <b>{t('nodeRunner.updateTitle')}</b>
          </p>
          <p>{t('nodeRunner.updateNote', { release: version })}</p>
        </Notice>
      )}
      <section className="stack split">
        <Heading eyebrow={t('nodeRunner.eyebrow')} title={t('nodeRunner.title')} intro={t('nodeRunner.intro')} />
        <Figure label={t('nodeRunner.metricBlocks')}>{count(node?.block_count)}</Figure>
        <Reading
          across
          scale={
            <NodeScale
              at={installing ? download && downloadShare(download) : running ? (node.sync_progress ?? 0) / 100 : undefined}
              label={t(installing ? 'nodeRunner.installTitle' : 'nodeRunner.nodeHeading')}
              dark={!installing && (!running || stale)}
            />
          }
        >
          {installing ? (
            <Status tone="busy">{download ? download.component : t('nodeRunner.preparing')}</Status>
          ) : (
            <Status tone={!running || stale ? 'stale' : node.is_synced ? 'ready' : 'busy'}>{nodeStatusText(node)}</Status>
          )}
          {config && !installed && <p className="note">{t('nodeRunner.installNote')}</p>}
          {running && node.error && <p className="note">{t('nodeRunner.rpcNotReady', { error: node.error })}</p>}
          {node && !running && node.last_exit && <p className="note">{t('nodeRunner.lastRun', { exit: node.last_exit })}</p>}
        </Reading>
        <div className="keys doing">
          {(error || (stale && failure)) && !start && (
            <div className="keys-error" role="alert">
              <ErrorText>{error || failure}</ErrorText>
            </div>
          )}
          {installed && <Button onClick={() => setLogs('vesh-node')}>{t('nodeRunner.viewNodeLogs')}</Button>}
          {!installed && (
            <Button kind="primary" busy={installing} disabled={!idle || !config} onClick={install}>
              {installing ? downloadText(download) : t('nodeRunner.installNode')}
            </Button>
          )}
          {hasUpdate && (
            <Button kind="primary" busy={installing} disabled={!idle || running} onClick={install}>
              {running ? t('nodeRunner.stopToUpdate') : installing ? downloadText(download) : t('nodeRunner.updateTo', { version })}
            </Button>
          )}
          {installed && running && (
            <Button busy={busy === 'stop'} disabled={!idle || !node.managed} onClick={stop}>
              {stopText()}
            </Button>
          )}
          {installed && !running && (
            <Button kind={hasUpdate ? undefined : 'primary'} disabled={!idle || hasUpdate} onClick={openStart}>
              {t(hasUpdate ? 'nodeRunner.updateBeforeRunning' : 'nodeRunner.runNode')}
            </Button>
          )}
        </div>
      </section>
      {config && node && wallet && (
        <div className="split stack">
          {installed && <NodeFigures node={node} config={config} />}
          <section className="doing stack stack-close">
            <WalletConnection wallet={wallet} />
            {walletWarnings(node, wallet, preset).map((warning) => (
              <p key={warning} className="note">
                {warning}
              </p>
            ))}
            {canServeWallet(node, wallet, preset) && (
              <>
                <p className="note">{t('nodeRunner.walletSeparate')}</p>
                <Button kind="primary" busy={busy === 'attach'} disabled={!idle} onClick={() => void run('attach', () => setNodeSource('local'))}>
                  {t(busy === 'attach' ? 'nodeRunner.connecting' : 'nodeRunner.useThisNode')}
                </Button>
              </>
            )}
            {wallet.node_source === 'local' && (
              <Button busy={busy === 'attach'} disabled={!idle} onClick={() => void run('attach', () => setNodeSource('remote'))}>
                {t('nodeRunner.usePublicNode')}
              </Button>
            )}
            <span className="helpers">
              <LinkButton onClick={() => setLogs('wallet-engine')}>{t('nodeRunner.viewWalletLogs')}</LinkButton>
            </span>
          </section>
        </div>
      )}
      {start && (
        <NodeStartDialog
          {...start}
          onPreset={(chosen) => setStart({ ...start, preset: chosen })}
          onPublicP2p={(publicP2p) => setStart({ ...start, publicP2p })}
          walletUsesLocal={wallet?.node_source === 'local'}
          dataDir={config?.data_dir}
          busy={busy === 'start'}
          error={error}
          onClose={() => setStart(undefined)}
          onRun={() => void startNode()}
        />
      )}
      {logs && (
        <ServiceLogs
          service={logs}
          title={t(logs === 'vesh-node' ? 'nodeRunner.nodeLogsTitle' : 'nodeRunner.walletLogsTitle')}
          onClose={() => setLogs(undefined)}
        />
      )}
    </main>
  );
}

function NodeScale({ at, label, dark }: { at: number | undefined; label: string; dark: boolean }) {
  return dark ? <Scale dark /> : <Scale at={at} label={label} />;
}

function NodeFigures({ node, config }: { node: NodeStatus; config: ControlConfig }) {
  const t = useT();
  const { node_preset, node_public_p2p, node_lan_rpc } = config.settings;
  const figures = {
    'nodeRunner.metricDaa': count(node.daa_score),
    'nodeRunner.metricPeers': count(node.peer_count),
    'nodeRunner.metricMempool': count(node.mempool_size),
    'nodeRunner.metricChainData': formatDiskBytes(node.disk_bytes),
    'nodeRunner.metricProcess': node.pid ? t('nodeRunner.pid', { pid: node.pid }) : undefined,
  } as const;
  return (
    <section className="stack stack-close">
      <h2 className="label">{t('nodeRunner.nodeHeading')}</h2>
      <Pairs>
        {Object.entries(figures).map(([label, value]) => (
          <Pair key={label} label={t(label as keyof typeof figures)}>
            <bdi className="num">{value ?? '—'}</bdi>
          </Pair>
        ))}
        <Pair label={t('nodeRunner.mode')}>{presetLabel(node_preset)}</Pair>
        <Pair label={t('nodeRunner.peerAccess')}>
          {node_public_p2p ? t('nodeRunner.publicTcp', { port: LOCAL_NODE_P2P_PORT }) : t('nodeRunner.outboundOnly')}
        </Pair>
        <Pair label={t('nodeRunner.rpc')}>
          {node_lan_rpc
            ? t('nodeRunner.trustedLan', { port: LOCAL_NODE_RPC_PORT })
            : t('nodeRunner.privateRpc', { addr: node.rpc_addr ?? LOCAL_NODE_RPC_ADDR })}
        </Pair>
      </Pairs>
    </section>
  );
}

function WalletConnection({ wallet }: { wallet: WalletdStatus }) {
  const t = useT();
  const isHidden = useHideBalances();
  const { running, node_connected, scanning_progress, balance, node_rpc } = wallet;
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
          <bdi className="num">{balance === undefined ? '—' : t('nodeRunner.balanceVesh', { balance: isHidden ? BALANCE_MASK : trimTrailingZeros(String(balance)) })}</bdi>
        </Pair>
        <Pair label={t('nodeRunner.metricRpc')}>
          <bdi className="code">{node_rpc ?? '—'}</bdi>
        </Pair>
      </Pairs>
    </>
  );
}
