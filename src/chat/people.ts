// The people of the chat: who they say they are, and what this device remembers of them.
import { addFirstNames, firstNames, mutedKeys, setMutedKeys } from './chatSettings';
import { type ChatEvent, type ChatProfile, fingerprintOf, hueOf, parseProfile } from './events';

export interface ChatPerson extends ChatProfile {
  pubkey: string;
  /** The first name that this device has seen with the key. */
  firstName: string | undefined;
  fingerprint: string;
  hue: number;
  muted: boolean;
}

export class People {
  readonly #profiles = new Map<string, { event: ChatEvent; profile: ChatProfile }>();
  /** The same object until something about the person changes. */
  readonly #people = new Map<string, ChatPerson>();
  readonly #freshNames = new Map<string, string>();

  personOf(pubkey: string): ChatPerson {
    const known = this.#people.get(pubkey);
    if (known) return known;
    const firstName = firstNames().get(pubkey) ?? this.#freshNames.get(pubkey);
    const person = {
      // The relay is asked only about those who write in rooms, not about the user's private conversations.
      ...(this.#profiles.get(pubkey)?.profile ?? (firstName && { name: firstName })),
      pubkey,
      firstName,
      fingerprint: fingerprintOf(pubkey),
      hue: hueOf(pubkey),
      muted: mutedKeys().includes(pubkey),
    };
    this.#people.set(pubkey, person);
    return person;
  }

  hasProfile(pubkey: string): boolean {
    return this.#profiles.has(pubkey);
  }

  /** The newest one counts, in whatever order they come: an old one may name an old address for tips. */
  takeProfile(event: ChatEvent): void {
    const before = this.#profiles.get(event.pubkey)?.event;
    const isOlder = before && (before.created_at > event.created_at || (before.created_at === event.created_at && before.id <= event.id));
    if (isOlder) return;
    const profile = parseProfile(event.content);
    this.#profiles.set(event.pubkey, { event, profile });
    if (profile.name && !this.#freshNames.has(event.pubkey)) this.#freshNames.set(event.pubkey, profile.name);
    this.#people.delete(event.pubkey);
  }

  /** Once for a whole crowd: the names of all lie in one text. */
  storeNames(): void {
    if (this.#freshNames.size === 0) return;
    addFirstNames(this.#freshNames);
    this.#freshNames.clear();
  }

  /** Answers whether the person is muted now. */
  toggleMute(pubkey: string): boolean {
    const muted = mutedKeys();
    const mute = !muted.includes(pubkey);
    setMutedKeys(mute ? [...muted, pubkey] : muted.filter((key) => key !== pubkey));
    return mute;
  }

  /** Also when another tab has muted somebody. */
  forgetMuted(): void {
    this.#people.clear();
  }
}
