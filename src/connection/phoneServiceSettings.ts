// What the user has chosen about the wallet service that runs on this phone.
import { platformKind } from '../platform/platformKind';
import { torOnlyChosen } from '../platform/privacyMode';
import { settings } from '../platform/settings';
import { getStored, removeStored, setStored, storeOrRemove } from '../platform/storage';
import { type EngineSettings, firstNodes, nodeHost, normalizeNodeAddr } from './phoneServiceModel';

export const PUBLIC_EMBEDDED_NODES = settings.publicNodes;
export const DEFAULT_EMBEDDED_NODE = PUBLIC_EMBEDDED_NODES[0] ?? '';
export const DEFAULT_CHAIN_FILES_URL = settings.chainFiles;

/** Fetching the chain's history from files rather than from a node. */
export interface FastSyncSetting {
  on: boolean;
  url: string;
}

const CHOSEN = 'wallet_service_embedded';
const NODE = 'wallet_embedded_node';
const BACKUP_NODE = 'wallet_embedded_node_backup';
const USING_BACKUP = 'wallet_embedded_node_using_backup';
const NODES_SEEDED = 'wallet_embedded_nodes_seeded_v3';
const TOR = 'wallet_embedded_tor';
const FAST_SYNC = 'wallet_embedded_fast_sync';
const CHAIN_FILES = 'wallet_embedded_chain_files_url';
const VERBOSE = 'wallet_embedded_debug';

export function embeddedAvailable(): boolean {
  return ['android', 'ios'].includes(platformKind());
}

/** The wallet uses it. */
export function embeddedChosen(): boolean {
  return embeddedAvailable() && isOn(CHOSEN);
}

/** Without it, Tor for everything ends too. */
export function setEmbeddedChosen(on: boolean): void {
  storeOrRemove(CHOSEN, on && '1');
  if (!on) setEmbeddedTor(false);
}

/** The node in use: the first choice, or the backup while that one fails. */
export function embeddedNode(): string {
  return (isOn(USING_BACKUP) && embeddedBackupNode()) || embeddedPrimaryNode();
}

export function embeddedPrimaryNode(): string {
  seedNodes();
  return normalizeNodeAddr(getStored(NODE) ?? '') || DEFAULT_EMBEDDED_NODE;
}

/** "" for none. */
export function embeddedBackupNode(): string {
  seedNodes();
  return normalizeNodeAddr(getStored(BACKUP_NODE) ?? '');
}

function seedNodes(): void {
  if (getStored(NODES_SEEDED) !== undefined) return;
  setStored(NODES_SEEDED, '1');
  const stored = { primary: getStored(NODE), backup: getStored(BACKUP_NODE) };
  const { primary, backup } = firstNodes(stored, PUBLIC_EMBEDDED_NODES, settings.formerPublicNodes);
  storeOrRemove(NODE, primary);
  storeOrRemove(BACKUP_NODE, backup);
}

export function setEmbeddedNode(text: string): void {
  choose('node');
  storeOrRemove(NODE, normalizeNodeAddr(text));
  removeStored(USING_BACKUP);
}

export function setEmbeddedBackupNode(text: string): void {
  const node = normalizeNodeAddr(text);
  storeOrRemove(BACKUP_NODE, node);
  if (!node) removeStored(USING_BACKUP);
}

export function embeddedUsingBackup(): boolean {
  return isOn(USING_BACKUP) && embeddedBackupNode() !== '';
}

/** Changes to the other node and gives it; nothing when there is none. */
export function rotatePublicNode(): string | undefined {
  if (!embeddedBackupNode()) return undefined;
  choose('node');
  storeOrRemove(USING_BACKUP, !isOn(USING_BACKUP) && '1');
  return embeddedNode();
}

/** Gives whether one was written in another form. */
export function repairStoredNodeAddrs(): boolean {
  const repaired = [NODE, BACKUP_NODE].filter((key) => {
    const node = normalizeNodeAddr(getStored(key) ?? '');
    if (!node || node === getStored(key)) return false;
    setStored(key, node);
    return true;
  });
  return repaired.length > 0;
}

/** One of this deployment's own. */
export function isPublicVeshNode(address: string): boolean {
  const host = nodeHost(address);
  const { webDomain, formerPublicNodes } = settings;
  return (
    (webDomain !== '' && `.${host}`.endsWith(`.${webDomain}`)) ||
    [...PUBLIC_EMBEDDED_NODES, ...formerPublicNodes].some((node) => nodeHost(node) === host)
  );
}

/** It reaches its node through Tor. The whole app then keeps off the open internet. */
export const embeddedTor = torOnlyChosen;

export function setEmbeddedTor(on: boolean): void {
  choose('tor');
  storeOrRemove(TOR, on && '1');
}

export function embeddedFastSync(): boolean {
  return getStored(FAST_SYNC) !== '0';
}

export function setEmbeddedFastSync(on: boolean): void {
  choose('fast');
  storeOrRemove(FAST_SYNC, !on && '0');
}

/** "" for the default. */
export function embeddedChainFilesUrl(): string {
  return getStored(CHAIN_FILES) ?? '';
}

export function setEmbeddedChainFilesUrl(url: string): void {
  choose('fastUrl');
  storeOrRemove(CHAIN_FILES, normalizeChainFilesUrl(url));
}

export function normalizeChainFilesUrl(url: string): string {
  const address = url.trim().replace(/\/+$/, '');
  return address === DEFAULT_CHAIN_FILES_URL ? '' : address;
}

export function validChainFilesUrl(url: string): boolean {
  return /^(?:https?:\/\/[^\s/]+(?:\/\S*)?)?$/i.test(normalizeChainFilesUrl(url));
}

export function embeddedDebugChosen(): boolean {
  return isOn(VERBOSE);
}

export function setEmbeddedDebug(on: boolean): void {
  storeOrRemove(VERBOSE, on && '1');
}

// --- For whoever starts it

export function storedSettings(): EngineSettings {
  return { node: embeddedNode(), tor: embeddedTor(), fast: embeddedFastSync(), fastUrl: embeddedChainFilesUrl() };
}

export function keepSettings({ node, tor, fast, fastUrl }: Partial<EngineSettings>): void {
  if (node !== undefined) {
    setStored(NODE, node);
    removeStored(USING_BACKUP);
  }
  if (tor !== undefined) storeOrRemove(TOR, tor && '1');
  if (fast !== undefined) storeOrRemove(FAST_SYNC, !fast && '0');
  if (fastUrl !== undefined) storeOrRemove(CHAIN_FILES, fastUrl);
}

/** What calls that wait for the engine ask for beside what is stored. */
export const wishes = new Set<Partial<EngineSettings>>();

/** Whatever the user sets now holds over what earlier calls have asked for. */
function choose(name: keyof EngineSettings): void {
  for (const wish of wishes) delete wish[name];
}

const isOn = (key: string) => getStored(key) === '1';
