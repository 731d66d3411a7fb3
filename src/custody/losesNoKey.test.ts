// Random histories of a device: two tabs at once, pages and storage that fail at any moment. Whatever happens, each key
// can be read with the right secret, unless somebody has erased it.
import { beforeAll, expect, test, vi } from 'vitest';
import { pageLocks } from '../platform/lock';
import { belongsTo } from './keyStorage';
import { deriveFast, type TestPage, TestStorage } from './testStorage';

const HISTORIES = process.env.SOAK ? 10_000 : 200;
/** `CUSTODY_SEED` plays the histories of a failed run again. */
const FIRST_SEED = Number(process.env.CUSTODY_SEED ?? Date.now() % 1_000_000);
const STEPS = 12;

const WALLETS = ['default', 'a'.repeat(32), 'b'.repeat(32)];
const SECRETS = ['111111', '222222'];

const storage = new TestStorage();
const oneAtATime = pageLocks();

/** A tab has its own copy of the whole program, and its own memory. */
async function openTab() {
  vi.resetModules();
  const page: TestPage = { changesLeft: Infinity };
  const [seeds, accounts, vault, { replaceLocks }, { replaceClock }] = await Promise.all([
    import('./deviceSeeds'),
    import('./accounts'),
    import('./vault'),
    import('../platform/lock'),
    import('../platform/clock'),
  ]);
  replaceLocks((name, work) =>
    oneAtATime(name, async () => {
      storage.page = page;
      return work();
    }),
  );
  // Much happens within one millisecond.
  replaceClock({ now: () => 1_767_225_600_000, pageNow: () => 0, sleep: async () => {} });
  return { page, ...seeds, ...accounts, ...vault };
}

type Tab = Awaited<ReturnType<typeof openTab>>;
let tabs: [Tab, Tab];
let observer: Tab;

beforeAll(async () => {
  tabs = [await openTab(), await openTab()];
  observer = await openTab();
});

/** For what a tab does while another one may be in the middle of its work. */
function atOnce(tab: Tab, work: () => void): void {
  const { page } = storage;
  storage.page = tab.page;
  work();
  storage.page = page;
}

/** What must be true of the device. Where a step was cut off, or ran beside another one, several things may be. */
class Model {
  /** By wallet: the keys that were stored for it and not erased since. */
  readonly kept = new Map([...WALLETS, 'phrase'].map((name) => [name, new Set<string>()]));
  /** By wallet: what may be its key now; "" for none. */
  readonly current = new Map(WALLETS.map((name) => [name, new Set([''])]));
  /** By wallet: all that anybody tried to store for it. */
  readonly tried = new Map(WALLETS.map((name) => [name, new Set<string>()]));
  readonly erased = new Set<string>();
  /** What the lock may open with; "" stands for no lock. */
  secrets = new Set(['']);

  /** The wallet's key has gone from its place. An older one, sealed under the lock, may now stand there again. */
  maybeLeft(wallet: string): void {
    this.current.set(wallet, new Set(['', ...this.current.get(wallet)!, ...this.tried.get(wallet)!]));
  }
}

interface Step {
  name: string;
  /** Gives false when the program said that it did not work. */
  run: (tab: Tab) => Promise<boolean>;
  /** It happened, and nothing else did. */
  done?: (model: Model) => void;
  /** It happened, before or after something else. */
  doneBeside?: (model: Model) => void;
  /** It may have happened, wholly or in part. */
  cutOff?: (model: Model) => void;
}

function store(wallet: string, seed: string): Step {
  const mayBe = ({ current, tried, erased }: Model) => {
    current.get(wallet)!.add(seed);
    tried.get(wallet)!.add(seed);
    erased.delete(seed);
  };
  const isKept = (model: Model) => {
    mayBe(model);
    model.kept.get(wallet)!.add(seed);
  };
  return {
    name: `store ${seed.slice(0, 4)} for ${wallet.slice(0, 1)}`,
    async run(tab) {
      if (seed < '8') return tab.storeDeviceSeed(seed, wallet);
      atOnce(tab, () => {
        if (wallet === 'default') storage.removeItem('wallet_token');
        else storage.setItem('wallet_token', wallet);
      });
      return tab.setDeviceSeed(seed).then(() => true);
    },
    done(model) {
      isKept(model);
      model.current.set(wallet, new Set([seed]));
    },
    doneBeside: isKept,
    cutOff: mayBe,
  };
}

function storePhrase(phrase: string): Step {
  const isKept = ({ kept }: Model) => kept.get('phrase')!.add(phrase);
  return {
    name: `store the phrase ${phrase.slice(0, 4)}`,
    run: (tab) => tab.setDeviceMnemonic(phrase),
    done: isKept,
    doneBeside: isKept,
  };
}

function park(wallet: string): Step {
  const mayBe = (model: Model) => model.maybeLeft(wallet);
  return {
    name: `park the key of ${wallet.slice(0, 1)}`,
    async run(tab) {
      const seed = tab.readKeys().get(wallet);
      return !seed || tab.parkStraySeed(wallet, seed);
    },
    done: mayBe,
    doneBeside: mayBe,
    cutOff: mayBe,
  };
}

function remove(wallet: string): Step {
  const mayBeErased = (model: Model) => {
    model.kept.get(wallet)!.clear();
    model.maybeLeft(wallet);
  };
  return {
    name: `remove ${wallet.slice(0, 1)}`,
    run: (tab) => tab.eraseKeys((name) => belongsTo(wallet, name)).then(() => true),
    done(model) {
      mayBeErased(model);
      model.current.set(wallet, new Set(['']));
      const others = WALLETS.filter((other) => other !== wallet).map((other) => model.tried.get(other)!);
      for (const seed of model.tried.get(wallet)!) if (!others.some((seeds) => seeds.has(seed))) model.erased.add(seed);
      model.tried.get(wallet)!.clear();
    },
    doneBeside: mayBeErased,
    cutOff: mayBeErased,
  };
}

function setLock(secret: string): Step {
  const mayBe = ({ secrets }: Model) => secrets.add(secret);
  return {
    name: `lock under ${secret}`,
    run: (tab) => tab.enableAppLock(secret, 'pin').then(() => true),
    done: (model) => (model.secrets = new Set([secret])),
    doneBeside: mayBe,
    cutOff: mayBe,
  };
}

function endLock(secret: string): Step {
  const mayBe = ({ secrets }: Model) => secrets.add('');
  return {
    name: `end the lock with ${secret}`,
    run: (tab) => tab.disableAppLock(secret),
    done: (model) => (model.secrets = new Set([''])),
    doneBeside: mayBe,
    cutOff: mayBe,
  };
}

const unlock = (secret: string): Step => ({ name: `unlock with ${secret}`, run: (tab) => tab.unlockAppLock(secret) });
const shut: Step = { name: 'shut', run: async (tab) => (tab.lockAppLock(), true) };

/** Small and fast; the same numbers for the same seed (mulberry32). */
function chanceFrom(seed: number) {
  let state = seed;
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4_294_967_296;
  };
  return { next, pick: <Item>(items: readonly Item[]): Item => items[Math.floor(next() * items.length)]! };
}

type Chance = ReturnType<typeof chanceFrom>;

function randomStep({ next, pick }: Chance, { kept }: Model): Step {
  const wallet = pick(WALLETS);
  const newSeed = () => Array.from({ length: 64 }, () => Math.floor(next() * 16).toString(16)).join('');
  const newPhrase = () => Array.from({ length: 12 }, () => pick(['able', 'baker', 'candy', 'dog', 'easy', 'fox'])).join(' ');
  const at = next();
  if (at < 0.25) return store(wallet, newSeed());
  if (at < 0.32) return store(wallet, pick([...kept.get(pick(WALLETS))!, newSeed()]));
  if (at < 0.4) return storePhrase(newPhrase());
  if (at < 0.45) return park(wallet);
  if (at < 0.52) return remove(wallet);
  if (at < 0.65) return setLock(pick(SECRETS));
  if (at < 0.75) return endLock(pick(SECRETS));
  if (at < 0.9) return unlock(pick(SECRETS));
  return shut;
}

async function play(seed: number, log: string[]): Promise<void> {
  const chance = chanceFrom(seed);
  const model = new Model();
  storage.items = [];
  tabs.forEach(restart);
  for (let count = 0; count < STEPS; count += 1) {
    const works = (chance.next() < 0.3 ? tabs : [chance.pick(tabs)]).map((tab) => {
      if (chance.next() < 0.25) tab.page.changesLeft = Math.floor(chance.next() * 6);
      return { tab, step: randomStep(chance, model) };
    });
    storage.isFull = chance.next() < 0.1;
    const running = Promise.all(works.map(({ tab, step }) => step.run(tab).catch(() => false)));
    // The app locks itself whatever it is doing.
    if (chance.next() < 0.2) {
      for (let turns = chance.next() * 10; turns > 0; turns -= 1) await new Promise(setImmediate);
      chance.pick(tabs).lockAppLock();
    }
    const outcomes = await running;
    storage.isFull = false;

    const results = works.map(({ tab, step }, place) => {
      const isCutOff = tab.page.changesLeft < 0;
      const outcome = isCutOff || !outcomes[place] ? 'cutOff' : works.length > 1 ? 'doneBeside' : 'done';
      log.push(`${place > 0 ? 'and ' : ''}${tabs.indexOf(tab)} ${step.name}: ${isCutOff ? 'stopped' : outcomes[place]}`);
      restartIf(isCutOff, tab);
      return { step, outcome } as const;
    });
    // Beside each other, a removal may have come last.
    results.sort((a, b) => Number(a.step.name.startsWith('remove')) - Number(b.step.name.startsWith('remove')));
    for (const { step, outcome } of results) step[outcome]?.(model);
    await check(model);
  }
}

function restartIf(isNeeded: boolean, tab: Tab): void {
  if (isNeeded) restart(tab);
  else tab.page.changesLeft = Infinity;
}

function restart(tab: Tab): void {
  tab.lockAppLock();
  tab.page.changesLeft = Infinity;
}

/** Looks at the device as a page would that is opened now, and leaves it as it was. */
async function check({ kept, current, erased, secrets }: Model): Promise<void> {
  const { items } = storage;
  restart(observer);
  let isOpen = !observer.appLockEnabled();
  for (const secret of secrets) isOpen ||= secret !== '' && (await observer.unlockAppLock(secret));
  expect(isOpen, 'the lock opens').toBe(true);
  const keys = observer.readKeys();
  const found = new Set(keys.values());
  const lost = [...kept.values()].flatMap((seeds) => [...seeds]).filter((seed) => !found.has(seed));
  expect(lost, 'lost').toEqual([]);
  expect([...erased].filter((seed) => found.has(seed)), 'come back').toEqual([]);
  for (const wallet of WALLETS) expect([...current.get(wallet)!], `key of ${wallet}`).toContain(keys.get(wallet) ?? '');
  storage.items = items;
}

test(`${HISTORIES} histories from seed ${FIRST_SEED}`, { timeout: 3_600_000 }, async () => {
  vi.stubGlobal('localStorage', storage);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  deriveFast();
  for (let seed = FIRST_SEED; seed < FIRST_SEED + HISTORIES; seed += 1) {
    const log: string[] = [];
    const outcome = await play(seed, log).catch((error: Error) => error.message);
    expect(outcome, `seed ${seed}:\n${log.join('\n')}`).toBeUndefined();
  }
});
