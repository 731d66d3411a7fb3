// What this computer runs for the wallet, who may reach it, and how a phone is paired with it.
import ChevronRight from 'lucide-react/icons/chevron-right';
import TriangleAlert from 'lucide-react/icons/triangle-alert';
import { type ReactNode, useState } from 'react';
import { loadDesktopConfig, revealPath } from '../../connection/desktopConfig';
import { inTime } from '../../connection/inTime';
import { setExplorerBase } from '../../explorer/explorerApi';
import '../../i18n/en/pages';
import { gap } from '../../i18n/gap';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import type { HostAccess, SelfHostStatus } from '../../platform/desktopHostMessages';
import { isDesktop } from '../../platform/platformKind';
import { desktopServices } from '../../stores/desktopServices';
import { Button } from '../../ui/Button';
import { ErrorText, Hint } from '../../ui/Field';
import { Icon } from '../../ui/Icon';
import { LinkButton } from '../../ui/LinkButton';
import { navigate, screenExists } from '../../ui/route';
import { RowButton, Rows } from '../../ui/Rows';
import { Run } from '../../ui/Run';
import { Section } from '../../ui/Section';
import { Status } from '../../ui/Status';
import { Switch } from '../../ui/Switch';
import { useHostReadings } from '../hostReadings';
import { NeedsDesktop } from '../NeedsDesktop';
import { useHostAction } from '../useHostAction';
import { AccessFacts } from './AccessFacts';
import { AccessSheet } from './AccessSheet';
import { PairPhone } from './PairPhone';
import './SelfHost.css';

/**
 * The branch comes before LocalServices is mounted, so the hooks that read from the desktop host
 * and act on it never run in a browser. They must stay in that inner component: calling them here
 * would run them on the web too, and calling them after the return would break React's rule on
 * hook order.
 */
export function SelfHost() {
  const t = useT();
  if (isDesktop()) return <LocalServices />;
  return (
    <NeedsDesktop
      eyebrow={t('selfHost.webEyebrow')}
      title={t('selfHost.webTitle')}
      intro={t('selfHost.webIntro')}
      what={t('selfHost.webUse')}
      why={t('selfHost.webNote')}
      download={t('selfHost.webDownload')}
    />
  );
}

/**
 * Names the action in progress, so that each control can tell its own work from another's.
 * 'access' belongs to the sheet, 'autostart' to the switch, and the other two to the explorer's
 * buttons.
 */
type Action = 'install' | 'explorer' | 'autostart' | 'access';

/**
 * Holds the readings and the one action state that the sections below share. Until the first
 * status arrives only the header and a waiting line show, so the sections can rely on a status
 * being there.
 */
function LocalServices() {
  const t = useT();
  // status is undefined until there is something to show; failure is the text of a failed reading,
  // kept apart from the error of an action the user started.
  const { readings: status, failure, refresh } = useHostReadings(desktopServices.selfHostStatus, 3_000);
  // One error serves all four actions. The refresh is handed over so that the action hook can have
  // the status read again.
  const { busy, error, run, setError } = useHostAction<Action>(refresh);
  // Decides where an action's error appears: in the sheet while it is open, otherwise on the page.
  // Without that the same text would show twice.
  const [isEditing, setEditing] = useState(false);

  // Saves the settings and then reloads the desktop configuration, as one piece of work under
  // 'access'. The sheet therefore stays busy and locked until both steps have ended.
  async function apply(access: HostAccess): Promise<void> {
    const isDone = await run('access', async () => {
      // Has to finish before the configuration is loaded, or the reload could still pick up the
      // old address.
      await desktopServices.setHostAccess(access);
      await inTime(loadDesktopConfig()); // the wallet service may answer elsewhere now
    });
    // On a failure the sheet stays open with its error and the user's entries; only success closes
    // it.
    if (isDone) setEditing(false);
  }

  // An action's error takes precedence over a failed reading when both are present. A failed
  // reading is marked as unasked, since no click of the user led to it.
  return (
    <main className="page">
      <div className="narrow stack hosts">
        <header className="stack stack-close">
          <div className="between">
            <p className="label">{t('selfHost.eyebrow')}</p>
            <WhoMayReach access={status?.wallet_access} />
          </div>
          <h1 className="title">{t('selfHost.title')}</h1>
          <p className="note">{t('selfHost.intro')}</p>
        </header>
        {(error || failure) && !isEditing && <ErrorText unasked={!error}>{error || failure}</ErrorText>}
        {status ? (
          <>
            <Section label={t('selfHost.networkAccess')}>
              <div className="stack hosted">
                <AccessFacts status={status} />
                <div>
                  <Button
                    onClick={() => {
                      // The error is shared, so a failed explorer start, for instance, would
                      // otherwise greet the user inside the freshly opened sheet.
                      setError('');
                      setEditing(true);
                    }}
                  >
                    {t('selfHost.configure')}
                  </Button>
                </div>
              </div>
            </Section>
            {status.wallet_access !== 'device' && <PairPhone status={status} />}
            <Services status={status} busy={busy} run={run} />
            <DataAndBackup status={status} />
            <Section label={t('selfHost.desktopStartup')}>
              <div className="stack hosted">
                <Switch
                  label={t('selfHost.startOnBoot')}
                  detail={t('selfHost.startupNote')}
                  disabled={busy === 'autostart'}
                  checked={status.autostart_enabled}
                  onChange={(on) => void run('autostart', () => desktopServices.setAutostart(on))}
                />
                <p className="note">{t('selfHost.trayNote')}</p>
              </div>
            </Section>
          </>
        ) : (
          <p className="status">
            <Run />
            {t('selfHost.reading')}
          </p>
        )}
      </div>
      {isEditing && status && (
        <AccessSheet
          status={status}
          busy={busy === 'access'}
          error={error}
          onClose={() => setEditing(false)}
          onApply={(access) => void apply(access)}
        />
      )}
    </main>
  );
}

/**
 * Sums up the wallet's reach in one line at the top of the page. An absent access is treated as
 * 'device'; 'lan' and 'wan' get the warning sign, each with its own text. It covers the wallet
 * service only: the node's RPC and P2P access are told by AccessFacts.
 */
function WhoMayReach({ access = 'device' }: { access: SelfHostStatus['wallet_access'] | undefined }) {
  const t = useT();
  if (access === 'device') return <Status tone="ready">{t('selfHost.deviceOnly')}</Status>;
  return (
    <p className="status care">
      <Icon of={TriangleAlert} />
      {t(access === 'wan' ? 'selfHost.internetAccess' : 'selfHost.lanAccess')}
    </p>
  );
}

interface ServicesProps {
  status: SelfHostStatus;
  /**
   * Undefined when nothing runs.
   */
  busy: Action | undefined;
  /**
   * Resolves to whether the work was done. The explorer's actions here ignore that, as their
   * errors show on the page; apply uses it to decide whether to close the sheet.
   */
  run: (action: Action, work: () => Promise<unknown>) => Promise<boolean>;
}

/**
 * Shows the wallet engine, the node connection and the explorer, of which only the explorer is
 * installed, started and stopped here. The node's controls are on a screen of their own, reached
 * by the link. Both explorer buttons are disabled during any action, including a change of
 * autostart, but only the one whose action it is shows as busy.
 */
function Services({ status, busy, run }: ServicesProps) {
  const t = useT();
  const { wallet_engine_running, node_mode, explorer_installed, explorer_running, explorer_url, explorer_last_exit } = status;
  // The note and the state word are picked as a pair so that they can't contradict each other. Any
  // mode but 'local' and 'custom' reads as the public node.
  const [node, mode] =
    node_mode === 'local'
      ? (['selfHost.nodeLocal', 'selfHost.modeLocal'] as const)
      : node_mode === 'custom'
        ? (['selfHost.nodeCustom', 'selfHost.modeCustom'] as const)
        : (['selfHost.nodePublic', 'selfHost.modeRemote'] as const);

  // Asks for the vesh component alone and leaves the bridge and kaspa out.
  const install = () => run('install', () => desktopServices.install({ vesh: true, bridge: false, kaspa: false }));
  // One button does both, and the direction comes from the status last rendered. Both directions
  // run as 'explorer', so the button stays disabled until the work ends and a second click can't
  // start the opposite one in between.
  const startOrStop = () =>
    run('explorer', async () => {
      if (explorer_running) {
        setExplorerBase(''); // first, or the explorer would ask one that is gone
        await desktopServices.stopExplorer();
      } else {
        // The reverse order of stopping: the explorer's base is set only once the start has
        // succeeded, so a failed start leaves the base as it was.
        await desktopServices.startExplorer();
        // The status held here was read before the start and may have no address yet. If it has
        // one, that is used; if it is empty, the host is asked once more, because waiting for the
        // next render wouldn't change the value this function has captured.
        setExplorerBase(explorer_url || (await desktopServices.selfHostStatus()).explorer_url);
      }
    });

  // Without an engine address the locked text takes its place. The node's lamp is always on, since
  // the section tells which node is chosen and not whether it answers. The explorer has three
  // states: running, installed but stopped, and not installed, with running checked first.
  return (
    <>
      <Section label={t('selfHost.walletEngine')}>
        <Service on={wallet_engine_running} state={t(wallet_engine_running ? 'selfHost.running' : 'selfHost.stopped')} address={status.wallet_engine_url || t('selfHost.locked')}>
          <p className="note">
            {t('selfHost.walletEngineNote')}
            {gap(t('selfHost.walletEngineNote'))}
            {t('selfHost.boundNote')}
          </p>
        </Service>
      </Section>
      <Section label={t('selfHost.nodeConnection')}>
        <Service on state={t(mode)} address={status.node_rpc}>
          <p className="note">{t(node)}</p>
          <span className="helpers">
            <LinkButton onClick={() => navigate('/node')}>{t('selfHost.nodeControls')}</LinkButton>
          </span>
        </Service>
      </Section>
      <Section label={t('selfHost.explorerApi')}>
        <Service
          on={explorer_running}
          state={t(explorer_running ? 'selfHost.running' : explorer_installed ? 'selfHost.stopped' : 'selfHost.notInstalled')}
          address={explorer_url}
        >
          <p className="note">
            {t('selfHost.explorerNote')}
            {gap(t('selfHost.explorerNote'))}
            <RichText of="selfHost.dataApiNote" values={{ url: explorer_url }} />
          </p>
          {explorer_last_exit && <Hint tone="warn">{t('selfHost.lastExit', { exit: explorer_last_exit })}</Hint>}
          <div className="service-keys">
            {explorer_installed ? (
              <Button busy={busy === 'explorer'} disabled={busy !== undefined} onClick={() => void startOrStop()}>
                {t(busy === 'explorer' ? 'selfHost.working' : explorer_running ? 'selfHost.stop' : 'selfHost.start')}
              </Button>
            ) : (
              <Button busy={busy === 'install'} disabled={busy !== undefined} onClick={() => void install()}>
                {t(busy === 'install' ? 'selfHost.downloading' : 'selfHost.installBackend')}
              </Button>
            )}
            {explorer_running && screenExists('/explore') && (
              <LinkButton onClick={() => navigate('/explore')}>{t('selfHost.openExplorer')}</LinkButton>
            )}
          </div>
        </Service>
      </Section>
    </>
  );
}

/** A lamp, a word, and where it answers. */
function Service({ on, state, address, children }: { on: boolean; state: string; address: string; children: ReactNode }) {
  return (
    <div className="stack hosted">
      <div className="between service">
        <Status tone={on ? 'ready' : 'stale'}>{state}</Status>
        <bdi className="code">{address}</bdi>
      </div>
      {children}
    </div>
  );
}

/**
 * The first two rows open folders on this computer, while the last leads to the wallet's settings
 * tab inside the app.
 */
function DataAndBackup({ status: { data_dir, backup_dir } }: { status: SelfHostStatus }) {
  const t = useT();
  return (
    <Section label={t('selfHost.dataBackup')}>
      <div className="stack hosted">
        <p className="note">{t('selfHost.dataBackupNote')}</p>
        <Rows>
          <Folder name={t('selfHost.appData')} path={data_dir} open={t('selfHost.openAppData')} />
          <Folder name={t('selfHost.walletBackups')} path={backup_dir} open={t('selfHost.openBackups')} />
          <RowButton title={t('selfHost.backUpWallet')} leads onClick={() => navigate('/?tab=settings')} />
        </Rows>
      </div>
    </Section>
  );
}

/**
 * The whole row is the button, and the path is part of it. The text on the right is hidden on
 * narrow screens, so the name and path have to be enough by themselves.
 */
function Folder({ name, path, open }: { name: string; path: string; open: string }) {
  // A failure to open the folder is dropped on purpose: the path stays readable in the row, and
  // the catch keeps the rejection from going unhandled.
  const show = () => void revealPath(path).catch(() => {}); // the row says where it is
  return (
    <button type="button" className="row" onClick={show}>
      <span>
        {name}
        <small className="code">{path}</small>
      </span>
      <span className="value wide-only">{open}</span>
      <Icon of={ChevronRight} turns />
    </button>
  );
}
