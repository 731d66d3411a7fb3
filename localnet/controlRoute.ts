// POST /control: what people and tests have the local network do.
import { readAddress } from '../src/ledger/keys';
import type { Bank } from './bank';
import { type ControlActions, RELAY_TROUBLES } from './control';
import { countOf, objectOf, orRefuse, Refusal, type Routes, textOf, troubleOf, type Troubles } from './http';
import type { Node } from './node';
import type { Relay } from './relay';
import type { DesktopHost } from './shell/desktop';
import type { WalletService } from './walletService';

const MOST_BLOCKS = 100_000;

interface Controlled {
  node: Node;
  bank: Bank;
  service: WalletService;
  setRate: (blocksPerSecond: number) => void;
  troubles: Troubles;
  relay: Relay;
  /** It opens after the network that it needs. */
  desktop: () => DesktopHost;
  folder: string;
  peers: { count: number };
}

export function controlRoute(controlled: Controlled): Routes[string] {
  const { node, bank, service, setRate, troubles, relay, desktop, folder, peers } = controlled;
  const actions: { [Name in keyof ControlActions]: (args: Record<string, unknown>) => unknown } = {
    blocks(args) {
      const count = countOf(args, 'count');
      if (count > MOST_BLOCKS) throw new Refusal(400, `At most ${MOST_BLOCKS} at once.`);
      for (let made = 0; made < count; made += 1) node.mine();
      return { tip: node.tip };
    },
    async pay(args) {
      const amounts = args.amounts;
      if (!Array.isArray(amounts) || !amounts.every((one) => /^\d{1,18}$/.test(String(one)))) {
        throw new Refusal(400, '"amounts" must be a list of amounts in sompi.');
      }
      return { txid: await bank.pay(textOf(args, 'to'), amounts.map(String)) };
    },
    mine: (args) => node.payFor(args.to === null ? undefined : readAddress(textOf(args, 'to'))),
    takeBack(args) {
      node.takeBack(countOf(args, 'count'));
      return { tip: node.tip };
    },
    rate({ blocksPerSecond }) {
      if (typeof blocksPerSecond !== 'number' || blocksPerSecond < 0) {
        throw new Refusal(400, '"blocksPerSecond" must be a number from 0 on.');
      }
      setRate(blocksPerSecond);
    },
    peers: (args) => void (peers.count = countOf(args, 'count')),
    forget: (args) => service.forget(textOf(args, 'token')),
    trouble: (args) => troubles.add(troubleOf(args)),
    relay({ trouble }) {
      const known = RELAY_TROUBLES.find((one) => one === trouble);
      if (!known && trouble !== null) throw new Refusal(400, `"trouble" must be one of ${RELAY_TROUBLES.join(', ')}, or null.`);
      relay.trouble = known ?? null;
      if (known === 'away') relay.hangUp();
    },
    clear() {
      troubles.clear();
      relay.trouble = null;
    },
    offerUpdates: () => desktop().offerUpdates(),
    logLines: (args) => desktop().writeLines(countOf(args, 'perSecond')),
    folder: () => ({ folder }),
  };

  return (call) => {
    const { action, args } = objectOf(call);
    if (typeof action !== 'string' || !Object.hasOwn(actions, action)) throw new Refusal(400, 'There is no such action.');
    return orRefuse(409, () => actions[action as keyof ControlActions]((args ?? {}) as Record<string, unknown>));
  };
}
