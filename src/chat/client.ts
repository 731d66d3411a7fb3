// The chat's one connection to its relay: a web socket with the public relay protocol (NIP-01). It comes back by itself,
// and hands on only what is signed.
import { clock } from '../platform/clock';
import {
  type ChatEvent,
  frameOf,
  KIND_GIFT_WRAP,
  KIND_NOTE,
  KIND_PROFILE,
  KIND_REACTION,
  nowSeconds,
  saneEvent,
  WEEK_S,
} from './events';
import { type ChatKeyModule, ensureChatEngine } from './keys';
import { onTorChange, relayReachable, relayUrl } from './relayAddress';

export type ChatConnectionState = 'offline' | 'connecting' | 'live' | 'error' | 'blocked';

/** "unclear": the relay may have it, but has not said so. */
export type AckOutcome = 'accepted' | 'refused' | 'unclear';

export const ACK_TIMEOUT_MS = 10_000;
/** The envelopes of direct messages are dated up to two days back. */
const WRAP_BACKDATING_S = 172_800;
const MOST_AUTHORS = 500;
/** A room brings its people one after another: they are asked about together. */
const COLLECT_PROFILES_MS = 200;
/** So many signatures are checked at a time; what the user does need not wait for all of them. */
const CHECKED_AT_ONCE = 25;
const MOST_REMEMBERED = 5_000;
/** Of a room; the relay gives the newest. */
const NOTES_AT_ONCE = 200;
/** Of those that came since the last visit, so many beside the newest are fetched. */
const MOST_MISSED = 600;

/** What the relay is asked for: one subscription of each kind at a time. */
type Subscription = `room${number}` | `missed${number}` | 'reactions' | 'older' | 'profiles' | 'dms' | 'peek';

interface ChatClientEvents {
  onEvent: (event: ChatEvent) => void;
  onState: (state: ChatConnectionState) => void;
  /** What became of a published event: the relay's word, or the lack of one. */
  onAck: (id: string, outcome: AckOutcome) => void;
  /** The notes that the relay had stored of this room have been handed on, back to the last visit. */
  onCaughtUp: (room: string) => void;
  /** Seconds: from when on the notes of a room are wanted; 0 when it is new. */
  sinceFor: (room: string) => Promise<number>;
}

type Received = { event: ChatEvent; text: string } | { caughtUp: string };

export class ChatClient {
  readonly #on: ChatClientEvents;
  #room: string;
  #socket: WebSocket | undefined;
  #closed = false;
  /** The Tor modes forbid it. */
  #blocked = false;
  /** Attempts since the last connection. */
  #attempts = 0;
  #retry = new AbortController();
  readonly #awaitingAck = new Map<string, AbortController>();
  /** Authors whose profiles are followed, the newest last. */
  readonly #asked = new Set<string>();
  #collecting = false;
  #engine: Promise<ChatKeyModule> | undefined;
  readonly #received: Received[] = [];
  #checking = false;
  /** Numbers the rooms that it was asked about: of an earlier one, a relay may still tell, or end without a word. */
  #question = 0;
  /** Of the room asked about: since when notes are missed, how many more may be asked for, and what the last answer held. */
  #missed = { room: '', since: 0, left: 0, count: 0, oldest: Infinity };
  /** By their whole text: after an interruption the relay sends them all again. */
  readonly #verified = new Set<string>();
  #stopWatching: (() => void) | undefined;

  constructor(room: string, on: ChatClientEvents) {
    this.#room = room;
    this.#on = on;
  }

  get live(): boolean {
    return this.#socket?.readyState === WebSocket.OPEN;
  }

  /** At once, also while it waits for the next attempt. */
  connect(): void {
    if (this.#closed) return;
    this.#stopWatching ??= this.#watch();
    this.#retry.abort();
    this.#drop();
    this.#blocked = !relayReachable();
    if (this.#blocked) {
      this.#on.onState('blocked');
      return;
    }
    this.#on.onState('connecting');
    let socket: WebSocket;
    try {
      socket = new WebSocket(relayUrl());
    } catch {
      this.#on.onState('error'); // a setting that is no address
      this.#scheduleRetry();
      return;
    }
    this.#socket = socket;
    const whileCurrent = (work: (message: MessageEvent) => void) => (event: Event) => {
      if (this.#socket === socket) work(event as MessageEvent);
    };
    socket.addEventListener('open', whileCurrent(() => this.#open()));
    socket.addEventListener('message', whileCurrent(({ data }) => this.#hear(String(data))));
    socket.addEventListener('error', whileCurrent(() => this.#on.onState('error')));
    socket.addEventListener('close', whileCurrent(() => this.#lose()));
  }

  /** A socket may seem open for minutes after the device has lost its network, and the next attempt may be far away. */
  #watch(): () => void {
    const stopWatchingTor = onTorChange(() => this.#followPrivacy());
    const lose = () => this.#lose();
    const connect = () => this.connect();
    window.addEventListener('offline', lose);
    window.addEventListener('online', connect);
    return () => {
      stopWatchingTor();
      window.removeEventListener('offline', lose);
      window.removeEventListener('online', connect);
    };
  }

  #lose(): void {
    if (!this.#socket) return;
    this.#drop();
    this.#on.onState('offline');
    this.#scheduleRetry();
  }

  /** For good. */
  close(): void {
    this.#closed = true;
    this.#retry.abort();
    this.#stopWatching?.();
    this.#drop();
  }

  setRoom(room: string): void {
    if (room === this.#room) return;
    this.#room = room;
    if (this.live) for (const name of this.#ofRoom()) this.#socket!.send(JSON.stringify(['CLOSE', name]));
    void this.#subscribeRoom();
  }

  /** Notes of that time and before. */
  requestOlder(until: number, limit = 100): void {
    if (until > 0) this.#request('older', { kinds: [KIND_NOTE], '#t': [this.#room], until, limit });
  }

  /** What is new in rooms that are not open. */
  subscribePeek(rooms: readonly string[], since: number): void {
    if (rooms.length > 0) this.#request('peek', { kinds: [KIND_NOTE], '#t': rooms, since, limit: 200 });
  }

  subscribeDms(pubkey: string, since = 0): void {
    const from = since > 0 && { since: Math.max(0, since - WRAP_BACKDATING_S) };
    this.#request('dms', { kinds: [KIND_GIFT_WRAP], '#p': [pubkey], ...from, limit: 500 });
  }

  /** Asks about those that it has not asked about before. */
  requestProfiles(pubkeys: readonly string[]): void {
    const fresh = pubkeys.filter((key) => !this.#asked.has(key));
    if (fresh.length === 0 || !this.live) return;
    for (const key of fresh) this.#asked.add(key);
    if (this.#collecting) return;
    this.#collecting = true;
    void clock.sleep(COLLECT_PROFILES_MS).then(() => {
      this.#collecting = false;
      this.#subscribeProfiles();
    });
  }

  /** Sends a signed event. With its id, `onAck` tells what became of it. Fails when there is no connection. */
  publish(eventJson: string, id?: string): void {
    this.#followPrivacy();
    if (!this.live) throw new Error('offline');
    this.#socket!.send(`["EVENT",${eventJson}]`);
    if (!id) return;
    this.#awaitingAck.get(id)?.abort();
    const wait = new AbortController();
    this.#awaitingAck.set(id, wait);
    void clock.sleep(ACK_TIMEOUT_MS, wait.signal).then(() => {
      if (!wait.signal.aborted) this.#settle(id, 'unclear');
    });
  }

  #open(): void {
    this.#attempts = 0;
    this.#engine = ensureChatEngine();
    this.#engine.catch(() => {}); // said when the first event comes
    this.#on.onState('live');
    void this.#subscribeRoom();
    this.#subscribeProfiles();
  }

  async #subscribeRoom(): Promise<void> {
    const room = this.#room;
    const since = await this.#on.sinceFor(room);
    if (room !== this.#room) return; // another one was opened meanwhile
    const window = nowSeconds() - WEEK_S;
    this.#question += 1;
    // A newcomer misses nothing: earlier notes come when the reader gets to them.
    this.#missed = { room, since, left: since > 0 ? MOST_MISSED : 0, count: 0, oldest: Infinity };
    this.#request(this.#ofRoom()[0], { kinds: [KIND_NOTE], '#t': [room], since: since || window, limit: NOTES_AT_ONCE });
    this.#request('reactions', { kinds: [KIND_REACTION], '#t': [room], since: window, limit: 500 });
  }

  /** The subscriptions to the newest notes of the open room, and to those missed before them. */
  #ofRoom() {
    return [`room${this.#question}`, `missed${this.#question}`] as const;
  }

  /** A full answer has left out what lies between it and the last visit, or all of today when it came from the future. */
  #askForMissed(): void {
    const { room, since, left, count, oldest } = this.#missed;
    const now = nowSeconds();
    if (count < NOTES_AT_ONCE || (left <= 0 && oldest <= now)) {
      this.#queue({ caughtUp: room });
      return;
    }
    const until = Math.min(oldest, now);
    this.#missed = { room, since, left: left - NOTES_AT_ONCE, count: 0, oldest: until };
    this.#request(this.#ofRoom()[1], { kinds: [KIND_NOTE], '#t': [room], since, until, limit: NOTES_AT_ONCE });
  }

  #subscribeProfiles(): void {
    const authors = [...this.#asked].reverse().slice(0, MOST_AUTHORS);
    if (authors.length > 0) this.#request('profiles', { kinds: [KIND_PROFILE], authors });
  }

  /** Without a connection nothing happens: whoever needs it asks again when there is one. */
  #request(subscription: Subscription, filter: object): void {
    this.#followPrivacy();
    if (this.live) this.#socket!.send(JSON.stringify(['REQ', subscription, filter]));
  }

  #hear(text: string): void {
    const [kind, name, ...rest] = frameOf(text);
    const isOfRoom = this.#ofRoom().some((own) => own === name);
    if (kind === 'OK' && typeof name === 'string') {
      const hasIt = rest[0] === true || String(rest[1]).startsWith('duplicate:');
      this.#settle(name, hasIt ? 'accepted' : 'refused');
    } else if (kind === 'EVENT') {
      const event = saneEvent(rest[0]);
      if (!event) return;
      if (isOfRoom) {
        this.#missed.count += 1;
        this.#missed.oldest = Math.min(this.#missed.oldest, event.created_at);
      }
      this.#queue({ event, text: JSON.stringify(event) });
    } else if (kind === 'EOSE' && isOfRoom) {
      this.#askForMissed();
    }
  }

  #queue(received: Received): void {
    this.#received.push(received);
    if (this.#checking) return;
    this.#checking = true;
    void this.#check().finally(() => (this.#checking = false));
  }

  /** Hands on what is signed, in the order in which it came. */
  async #check(): Promise<void> {
    while (this.#received.length > 0) {
      const next = this.#received.splice(0, CHECKED_AT_ONCE);
      const good = await Promise.all(next.map(async (one) => 'caughtUp' in one || this.#isSigned(one.text)));
      if (this.#closed) return;
      next.forEach((one, place) => {
        if (!good[place]) return;
        if ('caughtUp' in one) this.#on.onCaughtUp(one.caughtUp);
        else this.#on.onEvent(one.event);
      });
    }
  }

  async #isSigned(text: string): Promise<boolean> {
    if (this.#verified.has(text)) return true;
    try {
      const isSigned = await (await this.#engine)!.verify_chat_event(text);
      if (isSigned && this.#verified.size < MOST_REMEMBERED) this.#verified.add(text);
      return isSigned;
    } catch {
      return false; // nothing can be checked; the screen says that the module is missing
    }
  }

  #settle(id: string, outcome: AckOutcome): void {
    this.#awaitingAck.get(id)?.abort();
    this.#awaitingAck.delete(id);
    this.#on.onAck(id, outcome);
  }

  /** A connection that is open when Tor is turned on ends; it comes back when Tor is turned off. */
  #followPrivacy(): void {
    if (this.#blocked === relayReachable()) this.connect();
  }

  /** Whoever waits for an answer on this socket gets none: what was sent may have arrived all the same. */
  #drop(): void {
    const socket = this.#socket;
    this.#socket = undefined;
    socket?.close();
    for (const id of this.#awaitingAck.keys()) this.#settle(id, 'unclear');
  }

  #scheduleRetry(): void {
    const delayMs = Math.min(30_000, 1_000 * 2 ** Math.min(this.#attempts, 5));
    this.#attempts += 1;
    this.#retry = new AbortController();
    const { signal } = this.#retry;
    void clock.sleep(delayMs, signal).then(() => {
      if (!signal.aborted) this.connect();
    });
  }
}
