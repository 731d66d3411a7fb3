// The ways to another wallet service. Each finds the new one first, and leaves the old one only when that has answered.
// The page is to be loaded again afterwards: see `reloadWhenIdle`.
import { type PairingLink, parsePairingLink } from '../../connection/pairingLink';
import { connectWalletd } from '../../connection/probing';
import { cachedStatus } from '../../connection/statusCache';
import { setDesktopRemoteBase, setWalletdBase, setWalletdBearer } from '../../connection/walletdBase';
import { upsertWallet } from '../../connection/walletRegistry';
import { adoptWalletToken } from '../../connection/walletTokens';
import '../../i18n/en/app-send';
import { t } from '../../i18n/translate';
import { clock } from '../../platform/clock';
import { isDesktop } from '../../platform/platformKind';
import { settled } from '../../platform/settled';
import { refreshBackgroundSync } from '../../stores/backgroundSync';
import { engineIdle } from '../../stores/engineBusy';
import { ensureEmbedded, stopEmbedded } from '../../stores/phoneService';
import {
  embeddedChosen,
  type FastSyncSetting,
  setEmbeddedBackupNode,
  setEmbeddedChosen,
  setEmbeddedNode,
} from '../../stores/phoneServiceSettings';
import { saveScanReceipt } from '../../stores/scanReceipt';

/** The public service and the onion service are far away. */
const FAR_MS = 20_000;

/** Gives the address that answered; "" for the platform's own. */
export async function connectService(text: string, accessToken = '', limitMs?: number): Promise<string> {
  const link: PairingLink | undefined = parsePairingLink(text);
  const bearer = link?.accessToken ?? accessToken.trim();
  const address = (link?.url ?? text).trim();
  const test = { walletToken: link?.walletToken, leavesTor: embeddedChosen() };
  const url = await found(address ? connectWalletd(address, bearer, undefined, test) : Promise.resolve(''), limitMs);
  const token = link?.walletToken && adoptWalletToken(link.walletToken);
  if (token) upsertWallet(token, undefined, url);
  await leaveFor(url, url && bearer);
  return url;
}

/** On a desktop the remote service takes the place of the host's own. */
export async function connectFar(address: string, limitMs?: number): Promise<void> {
  const url = await found(connectWalletd(address, '', FAR_MS, { leavesTor: embeddedChosen() }), limitMs);
  if (isDesktop()) setDesktopRemoteBase(url);
  await leaveFor(url, '');
}

async function leaveFor(url: string, bearer: string): Promise<void> {
  setEmbeddedChosen(false);
  setWalletdBase(url);
  setWalletdBearer(bearer);
  await settled([stopEmbedded()]);
}

export interface PhoneChoice {
  /** "" for the one that is set. */
  node: string;
  backupNode: string;
  tor: boolean;
  fastSync: FastSyncSetting;
}

/** To the wallet service on this phone. */
export async function connectPhone({ node, backupNode, tor, fastSync }: PhoneChoice, limitMs?: number): Promise<void> {
  await orAsBefore(async () => {
    const url = await found(ensureEmbedded(node, tor, false, fastSync), limitMs);
    setEmbeddedBackupNode(backupNode);
    if (node) setEmbeddedNode(node);
    setEmbeddedChosen(true);
    setWalletdBase(url);
    setWalletdBearer('');
  });
  await refreshBackgroundSync();
}

/** For the phone's service, which is in use already. */
export async function changeFastSync(fastSync: FastSyncSetting): Promise<void> {
  await orAsBefore(async () => setWalletdBase(await ensureEmbedded('', undefined, true, fastSync)));
  await refreshBackgroundSync();
}

/** Starts the phone's service anew. When that fails, or takes too long, it goes on as it was. */
async function orAsBefore(start: () => Promise<void>): Promise<void> {
  await engineIdle();
  try {
    await start();
  } catch (error) {
    void stopEmbedded(); // what still starts must not go on
    if (embeddedChosen()) void ensureEmbedded().then(setWalletdBase, () => {}); // the status loop tries again
    else setEmbeddedChosen(false);
    throw error;
  }
}

/** Gives it once nothing needs the old service any more. What comes later than `limitMs` counts for nothing. */
async function found(search: Promise<string>, limitMs?: number): Promise<string> {
  const receipt = saveScanReceipt(cachedStatus()?.address ?? '');
  const url = await (limitMs ? Promise.race([search, failAfter(limitMs)]) : search);
  await receipt;
  await engineIdle(); // a payment under way needs the old service
  return url;
}

async function failAfter(ms: number): Promise<never> {
  await clock.sleep(ms);
  throw new Error(t('networkPrivacyCard.timedOut'));
}

/** A payment under way is not cut off. */
export async function reloadWhenIdle(): Promise<void> {
  await engineIdle();
  location.reload();
}
