import { type ReactNode, Suspense, useEffect, useMemo, useRef, useState } from 'react';
import '../i18n/en/pages';
import { languageTag } from '../i18n/languages';
import { useLanguage, useT } from '../i18n/translate';
import { isOpenNetwork } from '../platform/privacyMode';
import { Figure } from '../ui/Figure';
import { later } from '../ui/later';
import { nextPaint } from '../ui/nextPaint';
import { Notice } from '../ui/Notice';
import { Pair, Pairs } from '../ui/Pairs';
import { Reading } from '../ui/Reading';
import { navigate } from '../ui/route';
import { Run } from '../ui/Run';
import { Scale } from '../ui/Scale';
import { Status } from '../ui/Status';
import { TxRow } from '../ui/TxRow';
import { type DashboardSnapshot, type DashboardState, firstState, followNetwork, isStale } from './dashboard';
import './DashboardView.css';
import type { ExplorerNode, NodesInfo, RecentBlock } from './explorerRecords';
import { formatAge, formatCoins, formatHashrate, formatNumber, MISSING_VALUE, orMissing, shortenId } from './format';
import { LiveView, OutsideLink } from './LiveView';
import { Sparkline } from './Sparkline';

/** The figures go first. */
const loadGlobe = async () => {
  await nextPaint();
  return (await import('./globe/NetworkGlobe')).default;
};
const NetworkGlobe = later(loadGlobe, { ahead: false });
const SHOWN_BLOCKS = 12;

/** The state of the network at a glance. */
export function DashboardView() {
  const t = useT();
  const [state, setState] = useState(firstState);
  useEffect(() => {
    const left = new AbortController();
    followNetwork(firstState(), setState, left.signal);
    return () => left.abort();
  }, []);

  const { snapshot, error } = state;
  const stale = isStale(state);
  const complaint = error && (
    <Notice tone={snapshot ? 'warn' : 'bad'} role="alert">
      {t(error)}
    </Notice>
  );
  if (!snapshot) {
    return (
      <main className="page">
        <div className="narrow stack">
          <Heading state={state} />
          {!isOpenNetwork() && <LiveView />}
          {complaint}
          <Reading scale={<Scale />}>
            <p className="status" role="status">
              {t('dashboardView.connecting')}
            </p>
          </Reading>
        </div>
      </main>
    );
  }
  return (
    <main className="page">
      {!isOpenNetwork() && <LiveView />}
      {complaint}
      <section className="network" aria-label={t('dashboardView.title')}>
        <Heading state={state} />
        <KeyFigures snapshot={snapshot} />
        <LiveNetwork snapshot={snapshot} />
        <NetworkWork snapshot={snapshot} stale={stale} />
      </section>
      <div className="split stack">
        <LatestBlocks state={state} snapshot={snapshot} />
        <div className="doing stack">
          <Privacy snapshot={snapshot} />
          <Supply snapshot={snapshot} />
        </div>
      </div>
      {isOpenNetwork() && <LiveView />}
    </main>
  );
}

function Heading({ state }: { state: DashboardState }) {
  const t = useT();
  const { snapshot, updating } = state;
  const rest = snapshot && !isStale(state) ? 'ready' : 'stale';
  const word = snapshot ? t('dashboardView.live') : t('dashboardView.offline');
  return (
    <header className="stack stack-close">
      <Caption end={<Status tone={updating && !snapshot ? 'busy' : rest}>{updating ? t('dashboardView.updating') : word}</Status>}>
        <p className="label">{t('dashboardView.eyebrow')}</p>
      </Caption>
      <h1 className="title">{t('dashboardView.title')}</h1>
      <p className="note">{t('dashboardView.intro')}</p>
    </header>
  );
}

function KeyFigures({ snapshot: { dag, network, pulse } }: { snapshot: DashboardSnapshot }) {
  const t = useT();
  const hashes = dag?.difficulty === undefined ? undefined : dag.difficulty * 2;
  return (
    <div className="stack stack-close">
      <Figure label={t('dashboardView.daaScore')}>{formatNumber(dag?.virtualDaaScore)}</Figure>
      <Pairs>
        <Pair label={t('dashboardView.blockRate')}>
          <Num>{orMissing(pulse?.bps15m, (bps) => t('dashboardView.bps', { bps: bps.toFixed(2) }))}</Num>
        </Pair>
        <Pair label={t('dashboardView.estHashrate')}>
          <Num>{orMissing(hashes, formatHashrate)}</Num>
        </Pair>
        <Pair label={t('dashboardView.connectedPeers')}>
          <Num>{orMissing(network?.connectedPeers, formatNumber)}</Num>
        </Pair>
      </Pairs>
    </div>
  );
}

const NOBODY: NodesInfo = { nodes: [], countries: [], totals: { nodes: 0, countries: 0 } };

function LiveNetwork({ snapshot: { nodes: known, blocks } }: { snapshot: DashboardSnapshot }) {
  const t = useT();
  const nameOf = useCountryName();
  const [pointed, setPointed] = useState<string>();
  const [chosen, setChosen] = useState<string>();
  const { nodes, countries, totals } = known ?? NOBODY;
  const labels = useMemo(() => countries.map((country) => ({ ...country, name: nameOf(country.code, country.name) })), [countries, nameOf]);
  const news = useMemo(() => (blocks ?? []).map(newsOf), [blocks]);
  const activeId = pointed ?? chosen;
  const active = nodes.find(({ id }) => id === activeId);
  const size = { nodes: formatNumber(totals.nodes), countries: formatNumber(totals.countries) };
  return (
    <section className="globe" aria-label={t('dashboardView.liveNetwork')}>
      <Caption end={<OutsideLink path="/map">{t('dashboardView.fullMap')}</OutsideLink>}>
        <h2 className="label">{t('dashboardView.liveNetwork')}</h2>
        <p>{known ? t('dashboardView.nodesCountries', size) : t('dashboardView.peerMapUnavailable')}</p>
      </Caption>
      <Suspense fallback={<GlobeLoading />}>
        <NetworkGlobe
          nodes={nodes}
          labels={labels}
          blocks={news}
          activeId={activeId}
          onHover={setPointed}
          onSelect={setChosen}
          onNavigate={(path) => navigate(path.replace('/blocks/', '/explore/block/').replace('/transactions/', '/explore/tx/'))}
        >
          {known ? active && <NodeTip node={active} name={nameOf(active.country, active.countryName)} /> : t('dashboardView.mapUnavailable')}
        </NetworkGlobe>
      </Suspense>
      <ul className="tally">
        {labels.map(({ code, name, count }) => (
          <li key={`${code} ${name}`}>
            {name} <b>{formatNumber(count)}</b>
          </li>
        ))}
      </ul>
    </section>
  );
}

const newsOf = ({ block_hash, blueScore, txCount }: RecentBlock) => ({ hash: block_hash, blue: Number(blueScore ?? 0), txs: txCount ?? 0 });

/** The explorer writes countries in English. */
function useCountryName(): (code: string, name: string) => string {
  const language = useLanguage();
  return useMemo(() => {
    const tag = languageTag(language);
    const names = tag === 'en' ? undefined : new Intl.DisplayNames(tag, { type: 'region', fallback: 'none' });
    return (code, name) => (/^[A-Z]{2}$/.test(code) && names?.of(code)) || name;
  }, [language]);
}

function NodeTip({ node, name }: { node: ExplorerNode; name: string }) {
  const t = useT();
  return (
    <>
      <b>{name || t('dashboardView.unknownLocation')}</b>
      <span>{t(node.self ? 'dashboardView.explorerNode' : 'dashboardView.connectedPeer')}</span>
    </>
  );
}

/** As large as the globe, so that nothing moves when it comes. */
function GlobeLoading() {
  return (
    <>
      <div className="globe-room" />
      <p className="globe-wait">
        <Run />
      </p>
    </>
  );
}

function NetworkWork({ snapshot: { pulse, dag }, stale }: { snapshot: DashboardSnapshot; stale: boolean }) {
  const t = useT();
  const rates = pulse?.workHashrateBins ?? [];
  const hashrate = orMissing(rates.at(-1) || (dag?.difficulty === undefined ? undefined : dag.difficulty * 2), formatHashrate);
  const [before, after] = t('dashboardView.trailingHour', { hashrate: '\n' }).split('\n');
  return (
    <section className="stack stack-close" aria-label={t('dashboardView.networkWork')}>
      <Caption
        end={
          <p className="note">
            {before}
            <b>
              <Num>{hashrate}</Num>
            </b>
            {after}
          </p>
        }
      >
        <h2 className="label">{t('dashboardView.networkWork')}</h2>
      </Caption>
      <Sparkline values={rates} stale={stale} />
    </section>
  );
}

function LatestBlocks({ state, snapshot: { blocks, savedAt } }: { state: DashboardState; snapshot: DashboardSnapshot }) {
  const t = useT();
  const list = useRef<HTMLDivElement>(null);
  const [shown, setShown] = useState(blocks);
  // They stand still while somebody is about to press one.
  useEffect(() => {
    if (!list.current!.matches(':hover, :focus-within')) setShown(blocks);
  }, [blocks]);
  const age = isStale(state) ? formatAge(savedAt, state.now) : undefined;
  return (
    <section className="pane">
      <Caption end={<Status tone={age ? 'stale' : 'ready'}>{age ?? t('dashboardView.liveDot')}</Status>}>
        <h2 className="label">{t('dashboardView.latestBlocks')}</h2>
        <p className="note">{age ? t('dashboardView.lastUpdated', { age }) : t('dashboardView.updatesEvery')}</p>
      </Caption>
      <div ref={list} className="blocks">
        {shown?.slice(0, SHOWN_BLOCKS).map(({ block_hash, blueScore, txCount, timestamp }) => (
          <TxRow
            key={block_hash}
            data-diag="explorer-block"
            who={t('dashboardView.blueScore', { score: formatNumber(blueScore) })}
            sum={<Num>{t('dashboardView.txCount', { n: txCount ?? MISSING_VALUE })}</Num>}
            facts={<bdi className="code">{shortenId(block_hash, 7)}</bdi>}
            fiat={formatAge(timestamp, state.now)}
            onClick={() => navigate(`/explore/block/${encodeURIComponent(block_hash)}`)}
          />
        ))}
      </div>
    </section>
  );
}

function Privacy({ snapshot: { shielded } }: { snapshot: DashboardSnapshot }) {
  const t = useT();
  return (
    <section className="stack stack-close">
      <h2 className="label">{t('dashboardView.mandatoryPrivacy')}</h2>
      <Pairs>
        <Pair label={t('dashboardView.shieldedNotes')}>
          <Num>{orMissing(shielded?.noteCount, formatNumber)}</Num>
        </Pair>
        <Pair label={t('dashboardView.privateSpends')}>
          <Num>{orMissing(shielded?.nullifierCount, formatNumber)}</Num>
        </Pair>
        <Pair label={t('dashboardView.currentAnchor')}>
          {shielded?.anchor ? <bdi className="code">{shortenId(shielded.anchor, 7)}</bdi> : t('dashboardView.building')}
        </Pair>
      </Pairs>
    </section>
  );
}

function Supply({ snapshot: { supply, shielded, halving } }: { snapshot: DashboardSnapshot }) {
  const t = useT();
  const coins = (amount: string | number) => (amount === MISSING_VALUE ? amount : t('dashboardView.amountVesh', { amount }));
  return (
    <section className="stack stack-close">
      <h2 className="label">{t('dashboardView.supply')}</h2>
      <Pairs>
        <Pair label={t('dashboardView.inCirculation')}>
          <Num>{coins(formatCoins(supply?.circulatingSupply))}</Num>
        </Pair>
        <Pair label={t('dashboardView.blockEmission')}>
          <Num>{coins(shielded?.emissionPerBlock ?? MISSING_VALUE)}</Num>
        </Pair>
        <Pair label={t('dashboardView.nextReduction')}>
          <Num>{halving?.nextHalvingDate || MISSING_VALUE}</Num>
        </Pair>
      </Pairs>
      <p className="note">{t('dashboardView.tailNote')}</p>
    </section>
  );
}

/** What it is and how much, and at its end what to press. */
function Caption({ end, children }: { end: ReactNode; children: ReactNode }) {
  return (
    <div className="caption">
      <div>{children}</div>
      {end}
    </div>
  );
}

const Num = ({ children }: { children: ReactNode }) => <bdi className="num">{children}</bdi>;
