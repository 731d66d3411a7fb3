// What people and tests may ask of the local network: the actions of POST /control, and the client that calls them.

export interface ControlActions {
  /** Makes blocks at once, all with the present time. */
  blocks: (args: { count: number }) => { tip: number };
  /** Has the bank pay. The payment waits for the next block. */
  pay: (args: { to: string; amounts: string[] }) => { txid: string };
  /** Chooses who is paid for blocks from now on; null for nobody. */
  mine: (args: { to: string | null }) => void;
  /** Takes the newest blocks back. Their payments wait again. */
  takeBack: (args: { count: number }) => { tip: number };
  /** 0 stops the clock: blocks come only when asked for. */
  rate: (args: { blocksPerSecond: number }) => void;
  /** So many nodes are on the explorer's map from now on, at most 23. */
  peers: (args: { count: number }) => void;
  /** The wallet service forgets this wallet. */
  forget: (args: { token: string }) => void;
  /** Brings trouble to a route. Several for the same one take turns, the oldest first. */
  trouble: (args: Trouble) => void;
  /** Brings trouble to the chat relay until another one is named; null ends it. */
  relay: (args: { trouble: RelayTrouble | null }) => void;
  /** Ends all trouble. */
  clear: (args: Record<never, never>) => void;
  /** Has the desktop host find newer releases of node and bridge. Installing them ends it. */
  offerUpdates: (args: Record<never, never>) => void;
  /** Has each service of the desktop host write so many log lines a second; 0 ends it. */
  logLines: (args: { perSecond: number }) => void;
  /** Where this network keeps its data. */
  folder: (args: Record<never, never>) => { folder: string };
}

export interface Trouble {
  /** A part of what is asked, such as "POST /daemon/api/wallet/submit" or "/tree?block". /control has no trouble. */
  route: string;
  /** How often; once when left out. */
  times?: number;
  delayMs?: number;
  /** Answers this in place of the truth. */
  status?: number;
  /** What comes with `status`. Without one, its members are laid over a true answer in JSON. */
  body?: string | object;
  /** The connection breaks after so many bytes of the answer. */
  cutAfter?: number;
  /** One byte of the answer is another one. */
  changed?: boolean;
  /** The answer comes this slowly. */
  bytesPerSecond?: number;
  /** The answer has no end. */
  endless?: boolean;
  /** Whether a replaced or broken answer comes before the route has done its work, which then stays undone, or after. */
  when?: 'before' | 'after';
}

/**
 * "refuse": takes no event. "silent": keeps events, but tells nobody. "endless": never says that all stored events have
 * been sent. "lies": hands events on with other words in them. "away": ends all connections, and takes no new one.
 */
export type RelayTrouble = (typeof RELAY_TROUBLES)[number];
export const RELAY_TROUBLES = ['refuse', 'silent', 'endless', 'lies', 'away'] as const;

export type Control = <Name extends keyof ControlActions>(
  action: Name,
  args: Parameters<ControlActions[Name]>[0],
) => Promise<ReturnType<ControlActions[Name]>>;

export function controlOf(origin: string): Control {
  return async (action, args) => {
    const response = await fetch(`${origin}/control`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ action, args }),
    });
    if (response.status === 204) return undefined as never;
    const answer = await response.json();
    if (!response.ok) throw new Error(answer.error);
    return answer;
  };
}
