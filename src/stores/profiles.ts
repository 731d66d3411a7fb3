// Services that the user typed in, to be picked again: one short list for each kind.
import { normalizeBase } from '../connection/walletdBase';
import { clock } from '../platform/clock';
import { fieldsOf, listOf, type StoredValue, storedValue } from '../platform/storedValue';

export interface ConnectionProfile {
  id: string;
  name: string;
  /** As typed: host and port, a URL, or an onion address. */
  address: string;
  /** Wallet services only. */
  bearer?: string;
}

export interface ProfileStore {
  load: () => Profiles;
  /** False when the list is full, unless it has the address already. */
  hasRoomFor: (address: string) => boolean;
  /** An address that is known already gets the new name. Gives nothing when the list is full. */
  save: (name: string, address: string, bearer?: string) => ConnectionProfile | undefined;
  remove: (id: string) => void;
}

type Profiles = readonly ConnectionProfile[];

const MOST_PROFILES = 20;
const LONGEST_NAME = 32;

const nodes = listUnder('vesh_node_profiles_v1');
const miningNodes = listUnder('vesh_mining_node_profiles_v1');

export const nodeProfiles = storeOf(nodes, () => {
  migrateMiningProfiles();
  return nodes.get();
});
export const miningNodeProfiles = storeOf(miningNodes, migrateMiningProfiles);
export const kaspaNodeProfiles = storeOf(listUnder('kaspa_node_profiles_v1'));
export const walletdProfiles = storeOf(listUnder('vesh_walletd_profiles_v1'));

function listUnder(key: string): StoredValue<Profiles> {
  return storedValue<Profiles>({ key, read: (stored) => listOf(stored).filter(isProfile) });
}

function isProfile(stored: unknown): stored is ConnectionProfile {
  const { id, name, address, bearer = '' } = fieldsOf(stored);
  return [id, name, address, bearer].every((text) => typeof text === 'string');
}

function storeOf(list: StoredValue<Profiles>, load = list.get): ProfileStore {
  return {
    load,

    hasRoomFor(address) {
      const profiles = load();
      return profiles.length < MOST_PROFILES || profiles.some((profile) => isSame(profile.address, address.trim()));
    },

    save(typedName, typedAddress, typedBearer = '') {
      const profiles = load();
      const address = typedAddress.trim();
      const bearer = typedBearer.trim();
      const known = profiles.find((profile) => isSame(profile.address, address));
      const profile: ConnectionProfile = {
        id: known?.id ?? profileId(address),
        name: Array.from(typedName.trim()).slice(0, LONGEST_NAME).join('') || 'My node',
        address,
        ...(bearer && { bearer }),
      };
      keep(list, known ? profiles.map((one) => (one === known ? profile : one)) : [...profiles, profile]);
      return list.get().find(({ id }) => id === profile.id);
    },

    remove(id) {
      list.set(load().filter((profile) => profile.id !== id));
    },
  };
}

function keep(list: StoredValue<Profiles>, profiles: Profiles): void {
  list.set(profiles.slice(0, MOST_PROFILES));
}

const isSame = (one: string, other: string) => normalizeBase(one) === normalizeBase(other);

/** Nodes for mining once stood among the others, under this name. What their own list has no room for stays there. */
export function migrateMiningProfiles(): Profiles {
  const isForMining = ({ name }: ConnectionProfile) => name === 'Mining node';
  const isMoved = ({ address }: ConnectionProfile) => miningNodes.get().some((one) => isSame(one.address, address));

  const moving = nodes.get().filter(isForMining);
  if (moving.length > 0) {
    keep(miningNodes, [...miningNodes.get(), ...moving.filter((profile) => !isMoved(profile))]);
    nodes.set(nodes.get().filter((profile) => !isForMining(profile) || !isMoved(profile)));
  }
  return miningNodes.get();
}

/** Another one each time, also for the same address: the 32-bit FNV-1a hash of what is typed, when, and chance. */
export function profileId(address: string): string {
  let hash = 2_166_136_261;
  for (const byte of new TextEncoder().encode(`${address}:${clock.now()}:${Math.random()}`)) {
    hash = Math.imul(hash ^ byte, 16_777_619) >>> 0;
  }
  return `endpoint-${hash.toString(16)}`;
}
