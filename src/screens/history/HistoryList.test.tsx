import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../../tools/renderPage';
import type { HistoryRow } from '../../connection/serviceRecords';
import { setWalletdBase } from '../../connection/walletdBase';
import { newWalletToken, setActiveWalletToken } from '../../connection/walletTokens';
import { replaceClock } from '../../platform/clock';
import { TestClock } from '../../platform/testClock';
import { BALANCE_MASK, setBalancesHidden } from '../../stores/hideBalances';
import type { LocalTx } from '../../stores/sentLog';
import { txLabel } from '../../stores/txLabels';
import { ToastProvider } from '../../ui/Toasts';
import { HistoryList } from './HistoryList';

/** The wallet service gives no more at once, whatever it is asked for. */
const MOST_ROWS = 70;
/** What it knows, the newest first. */
let rows: HistoryRow[];
let isDown: boolean;
/** How many rows each call has asked for. */
let limits: number[];
let time: TestClock;
let saved: File | undefined;

beforeEach(() => {
  time = new TestClock();
  rows = [];
  isDown = false;
  limits = [];
  saved = undefined;
  setActiveWalletToken(newWalletToken());
  setWalletdBase('https://service.example');
  vi.stubGlobal('fetch', async (url: string) => {
    if (isDown) throw new TypeError('Failed to fetch');
    const asked = new URL(url).searchParams;
    limits.push(Number(asked.get('limit')));
    const [limit, offset] = [Math.min(MOST_ROWS, Number(asked.get('limit'))), Number(asked.get('offset'))];
    return Response.json({ total: rows.length, rows: rows.slice(offset, offset + limit) });
  });
  // Everything is near.
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(tell: (changes: object[]) => void) {
        setTimeout(() => tell([{ isIntersecting: true }]));
      }
      observe() {}
      disconnect() {}
    },
  );
  URL.createObjectURL = (file: File) => ((saved = file), 'blob:');
  URL.revokeObjectURL = () => {};
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
});
afterEach(async () => {
  await happen(() => setBalancesHidden(false));
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  replaceClock();
});

const row = (place: number, more: Partial<HistoryRow> = {}): HistoryRow => ({
  txid: `tx${place}`,
  kind: 'received',
  daaScore: 1_000,
  timestamp: time.now() - place * 60_000,
  amountVesh: place,
  amountSompi: place * 1e8,
  feeSompi: 0,
  ...more,
});
const own = (txid: string): LocalTx => {
  const amounts = { amountTv: 2, feeTv: 0.03, preTv: 0, spentTv: 2.03 };
  return { txid, to: 'vesh:qmarta', ...amounts, ts: time.now(), payId: txid, pending: true };
};

async function show(props: Partial<Parameters<typeof HistoryList>[0]> = {}) {
  const list = (more: typeof props = {}) => (
    <ToastProvider>
      <HistoryList txs={NO_TXS} synced {...props} {...more} />
    </ToastProvider>
  );
  const page = await renderPage(list());
  await happen(() => time.pass(0));
  return { host: page.host, change: (more: typeof props) => page.rerender(list(more)) };
}
const NO_TXS: LocalTx[] = [];

const press = async (text: string) => {
  const button = [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.includes(text));
  await happen(() => button!.click());
  await happen(() => time.pass(0));
};
/** Gives what it says. */
async function openDetail(text: string): Promise<HTMLElement> {
  await happen(() => import('./TxDetail'));
  await press(text);
  return document.querySelector<HTMLElement>('[role=dialog]')!;
}
const countRows = () => document.querySelectorAll('.txrow').length;

test('a wallet without payments has none when the network is away, either', async () => {
  const { host, change } = await show();
  await change({ synced: false });
  await happen(() => time.pass(15_000));
  expect(host.textContent).toContain('Nothing yet');
});

test('before the service has answered, settled payments are not listed as if nothing had come in', async () => {
  let fail = () => {};
  vi.stubGlobal('fetch', () => new Promise((_, reject) => (fail = () => reject(new TypeError('Failed to fetch')))));
  const { host } = await show({ txs: [own('new'), { ...own('old'), pending: false }] });
  const countPaid = () => host.querySelectorAll('button.txrow').length;
  expect(countPaid()).toBe(1);
  await happen(fail);
  expect(countPaid()).toBe(2); // it cannot be reached: what this device knows is better than nothing
});

test('an own payment shows at once, and its open detail counts on when the service lists it', async () => {
  const onSendAnother = vi.fn<(to?: string) => void>();
  await show({ txs: [own('mine')], justSent: 'mine', onSendAnother });
  expect(document.body.textContent).toContain('Sent privately.');
  expect(document.body.textContent).not.toContain('confirmed');
  const detail = await openDetail('− 2 VESH');
  expect(detail.textContent).toContain('awaiting confirmation');
  const taken = { amountVesh: 2.03, amountSompi: 2.03e8 };
  const listed = row(0, { txid: 'mine', kind: 'sent', recipient: 'vesh:qmarta', ...taken });
  for (const confs of [1, 5]) {
    rows = [{ ...listed, confs }];
    await happen(() => time.pass(15_000));
    expect(detail.textContent).toContain(`${confs} confirmation`);
  }
  expect(document.body.textContent).toContain('2 VESH sent — confirmed');
  await press('Send again');
  expect(onSendAnother).toHaveBeenCalledWith('vesh:qmarta');
  expect(document.querySelector('[role=dialog]')).toBeNull();
});

test('while the chain is read nobody is told that there is nothing, and what was found shows at once', async () => {
  const { host, change } = await show({ synced: false });
  expect(host.textContent).not.toMatch(/Nothing yet|Recover/);
  rows = [row(1)];
  await change({ synced: true });
  await happen(() => time.pass(0));
  expect(countRows()).toBe(1);
});

test('a private label is kept, and shows in the list', async () => {
  rows = [row(1)];
  const { host } = await show();
  const field = (await openDetail('+ 1 VESH')).querySelector('input')!;
  await happen(() => {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, 'Studio');
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });
  await press('Save');
  expect(txLabel('tx1')).toBe('Studio');
  expect(host.textContent).toContain('Studio');
});

test('a long history is shown and exported whole', async () => {
  rows = Array.from({ length: 130 }, (_, place) => row(place));
  await show();
  expect(countRows()).toBe(50);
  await press('Export CSV');
  expect((await saved!.text()).split('\n')).toHaveLength(131);
  expect([...new Uint8Array(await saved!.arrayBuffer()).subarray(0, 4)]).toEqual([0xef, 0xbb, 0xbf, 'k'.charCodeAt(0)]);

  await press('Show all transactions');
  expect(document.body.textContent).toContain('most recent 70 of 130');
  await press('Load older transactions');
  await press('Load older transactions');
  expect(countRows()).toBe(130);
});

test('a history that cannot be fetched whole is not exported', async () => {
  rows = Array.from({ length: 60 }, (_, place) => row(place));
  await show();
  isDown = true;
  await press('Export CSV');
  expect(document.querySelector('.toast')?.textContent).toContain('Could not export');
  expect(saved).toBeUndefined();
  expect(countRows()).toBe(50);
});

test('coins on their way are announced until they are listed', async () => {
  rows = [row(1)];
  const { host, change } = await show({ arrivingVesh: 7 });
  const announced = () => host.textContent.includes('Arriving · 7 VESH');
  await change({ arrivingVesh: 0 });
  expect(announced()).toBe(true);
  rows = [row(0, { txid: 'new' }), ...rows];
  await happen(() => time.pass(15_000));
  expect(announced()).toBe(false);

  await change({ arrivingVesh: 7 });
  await change({ arrivingVesh: 0 });
  await happen(() => time.pass(29_000));
  expect(announced()).toBe(true);
  await happen(() => time.pass(1_000));
  expect(announced()).toBe(false);
});

test('hidden balances hide every amount', async () => {
  rows = [row(1, { kind: 'sent', recipient: 'vesh:qmarta', feeSompi: 3_000_000 })];
  setBalancesHidden(true);
  await show({ arrivingVesh: 7 });
  const detail = await openDetail(BALANCE_MASK);
  expect(detail.textContent).toContain('Network fee');
  expect(document.body.textContent).not.toMatch(/\d(\.\d+)? VESH/);
});

test('a history that comes back after a rescan is shown soon, and not waited for when there is none', async () => {
  await happen(() => import('./RecoverHistoryDialog'));
  const { change } = await show();
  const says = (text: string) => expect(document.body.textContent).toContain(text);
  const recover = async () => {
    await press('Recover full history');
    await press('Agree & recover');
    says('Recovering your history');
  };
  await recover();
  await happen(() => time.pass(60_000));
  says('Nothing yet');

  await recover();
  await change({ synced: false });
  await happen(() => time.pass(60_000));
  says('Recovering your history');
  await change({ synced: true });
  says('Nothing yet');

  await recover();
  rows = [row(1)];
  await happen(() => time.pass(2_000));
  expect(countRows()).toBe(1);
});

test('a history that was fetched whole is not fetched anew each time', async () => {
  rows = Array.from({ length: 60 }, (_, place) => row(place + 1));
  await show();
  await press('Show all transactions');
  rows = [row(0), ...rows];
  await happen(() => time.pass(15_000));
  await happen(() => new Promise((done) => setTimeout(done)));
  expect(countRows()).toBe(61);
  expect(limits).toEqual([50, 5_000, 50]);
});

test('a filter finds payments older than those shown', async () => {
  rows = Array.from({ length: 65 }, (_, place) => row(place, { kind: place === 64 ? 'sent' : 'received' }));
  await show();
  expect(countRows()).toBe(50);
  await press('Sent');
  expect(countRows()).toBe(1);
});
