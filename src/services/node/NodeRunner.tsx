// The node that the desktop host runs, and the wallet that may read from it.
import { useState } from 'react';
import { loadDesktopConfig, setNodeSource } from '../../connection/desktopConfig';
import { inTime } from '../../connection/inTime';
import '../../i18n/en/pages';
import { useT } from '../../i18n/translate';
import type { ControlConfig, DownloadProgress, NodePreset, NodeStatus, WalletdStatus } from '../../platform/desktopHostMessages';
import { isDesktop } from '../../platform/platformKind';
import { LOCAL_NODE_P2P_PORT, LOCAL_NODE_RPC_ADDR, LOCAL_NODE_RPC_PORT } from '../../platform/ports';
import { desktopServices } from '../../stores/desktopServices';
import { Button } from '../../ui/Button';
import { ErrorText } from '../../ui/Field';
import { Figure } from '../../ui/Figure';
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
import { useHostAction } from '../useHostAction';
import { formatDiskBytes, nodeStateWord, nodeStatusText, presetLabel } from './nodeModel';
import './NodeRunner.css';
import { NodeStartDialog } from './NodeStartDialog';
import { WalletConnection } from './WalletConnection';

/**
 * The hooks that read the host sit in `LocalNode`, not here, so outside the desktop app they are
 * not mounted and nothing asks for a host.
 */
export function NodeRunner() {
  const t = useT();
  if (isDesktop()) return <LocalNode />;
  const [eyebrow, title] = [t('nodeRunner.webEyebrow'), t('nodeRunner.webTitle')];
  return <NeedsDesktop eyebrow={eyebrow} title={title} what={t('nodeRunner.webRequired')} why={t('nodeRunner.webNote')} />;
}

/**
 * One round of answers, taken together so that the page compares node and wallet as of about the
 * same time.
 */
interface NodeReadings {
  config: ControlConfig;
  node: NodeStatus;
  wallet: WalletdStatus;
}

/**
 * Rejects when one of the three requests fails; there is no partial reading.
 */
async function readNode(): Promise<NodeReadings> {
  const { config, nodeStatus, walletdStatus } = desktopServices;
  const [now, node, wallet] = await Promise.all([config(), nodeStatus(), walletdStatus()]);
  return { config: now, node, wallet };
}

/**
 * `busy` holds one of these names or undefined, so the page can tell which button is working and
 * hold back the others.
 */
type Action = 'install' | 'start' | 'stop' | 'attach';

/**
 * Readings from the host decide what is shown, and actions go through `run`, whose `busy` and
 * `error` serve the page and the start dialog alike. An installed node with an update waiting
 * cannot be started, and a running one cannot be updated, so the way leads from stop to update to
 * run.
 */
function LocalNode() {
  const t = useT();
  const { readings, failure, refresh } = useHostReadings(readNode, 3_000);
  const { busy, error, run, setError } = useHostAction<Action>(refresh);
  // The latest progress report from the host, undefined until one has come.
  const [download, setDownload] = useState<DownloadProgress>();
  useHostEvent('download-progress', setDownload);
  /** What is chosen in the start dialog while it is open. */
  const [start, setStart] = useState<{ preset: NodePreset; publicP2p: boolean }>();
  // Names the service whose logs are open; undefined means that the sheet is closed.
  const [logs, setLogs] = useState<'vesh-node' | 'wallet-engine'>();
  // Remembers whether the wallet read from the local node when stop was pressed, since new
  // readings can change that source while the stop is under way.
  const [stopMovesWallet, setStopMovesWallet] = useState(false);

  const { config, node, wallet } = readings ?? {};
  // Comparing with `true` gives a plain false while there is no config. Code that means "known to
  // be absent" therefore checks `config` as well.
  const installed = config?.components.vesh_node === true;
  // `installed` being true implies that `config` is there, and TypeScript follows that, so no
  // further check is needed.
  const hasUpdate = installed && config.components.vesh_node_update_available;
  // Works the same way for `node`: where `running` is true, its fields can be read directly.
  const running = node?.running === true;
  // The last good readings stay on the page after a failure, marked by a notice, a dark scale and
  // a stale status.
  const stale = failure !== '';
  const preset = config?.settings.node_preset;

  // Serves both the first install and the update, and asks for the node alone, without bridge or
  // Kaspa.
  const install = () => void run('install', () => desktopServices.install({ vesh: true, bridge: false, kaspa: false }));
  // Clears the error first, because the dialog shows the same `error` and would open with one left
  // by another action.
  function openStart(): void {
    setError('');
    // Starts from the saved settings. Without a saved preset it offers 'mining', and without a
    // config public access is off.
    setStart({ preset: preset || 'mining', publicP2p: config?.settings.node_public_p2p ?? false });
  }
  async function startNode(): Promise<void> {
    // The dialog closes just when `run` reports success. After a failure it stays open with the
    // choices as they were and the error beside them.
    if (start && (await run('start', () => desktopServices.startNode(start.preset, start.publicP2p)))) setStart(undefined);
  }
  function stop(): void {
    // Has to come before the stop begins, while the reading still tells where the wallet was.
    setStopMovesWallet(wallet?.node_source === 'local');
    void run('stop', async () => {
      // The node is stopped first and the connection settings are loaded after it, as they may
      // change because of the stop. Loaded earlier, they could still name the local node.
      await desktopServices.stopNode();
      await inTime(loadDesktopConfig()); // the wallet may read from elsewhere now
    });
  }
  // Shows which half of a stop is under way: moving the wallet to another node, or ending the
  // process.
  function stopText(): string {
    if (busy !== 'stop') return t('nodeRunner.stop');
    // Say the wallet read from the local node when stop was pressed. The text speaks of the move
    // while the source is still 'local', and also after it has changed until `node_connected` is
    // true; then it turns to stopping the node. A wallet that read from elsewhere skips the first
    // text.
    const isMoving = stopMovesWallet && (wallet?.node_source === 'local' || wallet?.node_connected !== true);
    return t(isMoving ? 'nodeRunner.movingWalletToPublic' : 'nodeRunner.stoppingNode');
  }

  // The text for the hidden status line, which screen readers speak. It reads `installing` and
  // `component`, which are declared further down, so it may be called in the markup but not above
  // them: that would throw a ReferenceError.
  function told(): string {
    // Installing comes first, since during a first install the next line would return an empty
    // text.
    if (installing) return component;
    if (!node || !installed || start) return ''; // the open sheet tells of the start
    // A stopped node is announced as installed together with its state, so that it is not mistaken
    // for one that is absent.
    return running ? nodeStateWord(node) : `${t('nodeRunner.installed')} · ${nodeStateWord(node)}`;
  }

  const installing = busy === 'install';
  // Until the first progress report there is no component to name, so a general text stands in.
  const component = download ? download.component : t('nodeRunner.preparing');
  // Each button that starts, stops or installs waits for this, so two such actions do not overlap
  // from here.
  const idle = busy === undefined;
  // `||` also covers an empty release name, which would leave a gap in the update texts.
  const version = config?.vesh_release || t('nodeRunner.latest');
  // The scale takes a share from 0 to 1: a `sync_progress` of 45 becomes 0.45, and a missing one
  // counts as 0. During an install it shows the download instead, and stays undefined until
  // progress is known. Errors move into the dialog while that is open, so they do not appear
  // twice. Stop is disabled for a node that is not `managed`, even though it runs.
  return (
    <main className="page">
      {stale && <Notice tone="warn">{t('nodeRunner.stale')}</Notice>}
      {(error || failure) && !start && <ErrorText unasked={!error}>{error || failure}</ErrorText>}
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
            <Status tone="busy">{component}</Status>
          ) : (
            <Status tone={!running || stale ? 'stale' : node.is_synced ? 'ready' : 'busy'}>{nodeStatusText(node)}</Status>
          )}
          <p className="unseen" role="status">
            {told()}
          </p>
          {config && !installed && <p className="note">{t('nodeRunner.installNote')}</p>}
          {running && node.error && <p className="note">{t('nodeRunner.rpcNotReady', { error: node.error })}</p>}
          {node && !running && node.last_exit && <p className="note">{t('nodeRunner.lastRun', { exit: node.last_exit })}</p>}
          {hasUpdate && (
            <Notice>
              <b>{t('nodeRunner.updateTitle')}</b> · {t('nodeRunner.updateNote', { release: version })}
            </Notice>
          )}
        </Reading>
        <div className="keys doing">
          {installed && <Button onClick={() => setLogs('vesh-node')}>{t('nodeRunner.viewNodeLogs')}</Button>}
          {!installed && (
            <Button kind="primary" busy={installing} disabled={!idle || !config} onClick={install}>
              {installing ? downloadText(download) : t('nodeRunner.installNode')}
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
          {hasUpdate && (
            <Button kind="primary" className="node-update" busy={installing} disabled={!idle || running} onClick={install}>
              {running ? t('nodeRunner.stopToUpdate') : installing ? downloadText(download) : t('nodeRunner.updateTo', { version })}
            </Button>
          )}
        </div>
      </section>
      {config && node && wallet && (
        <div className="split stack">
          {installed && <NodeFigures node={node} config={config} />}
          <WalletConnection
            {...{ node, wallet, preset, idle }}
            attaching={busy === 'attach'}
            onRead={(source) => void run('attach', () => setNodeSource(source))}
            onLogs={() => setLogs('wallet-engine')}
          />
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

/**
 * A dark scale gets neither value nor label, so an old figure is not shown or read out as if it
 * were current.
 */
function NodeScale({ at, label, dark }: { at: number | undefined; label: string; dark: boolean }) {
  return dark ? <Scale dark /> : <Scale at={at} label={label} />;
}

/**
 * Mixes two sources: the counts, process and address come from the node's status, while mode, peer
 * access and LAN access come from the saved settings.
 */
function NodeFigures({ node, config }: { node: NodeStatus; config: ControlConfig }) {
  const t = useT();
  const { node_preset, node_public_p2p, node_lan_rpc } = config.settings;
  // The keys are message keys and serve as both label and React key, and the rows appear in the
  // order written here. A node without a process id gives undefined.
  const figures = {
    'nodeRunner.metricDaa': count(node.daa_score),
    'nodeRunner.metricPeers': count(node.peer_count),
    'nodeRunner.metricMempool': count(node.mempool_size),
    'nodeRunner.metricChainData': formatDiskBytes(node.disk_bytes),
    'nodeRunner.metricProcess': node.pid ? t('nodeRunner.pid', { pid: node.pid }) : undefined,
  } as const;
  // The dash stands in for null or undefined alone, so a figure that is really zero is still
  // shown.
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
