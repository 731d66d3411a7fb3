// The ways to another wallet service. Each tests first and leaves the old one only when the new one has answered; where
// the app must leave before it may test, a failure brings the old one back.
import { type PairingLink, parsePairingLink } from '../connection/pairingLink';
import { connectWalletd } from '../connection/probing';
import { setDesktopRemoteBase, setWalletdBase, setWalletdBearer } from '../connection/walletdBase';
import { upsertWallet } from '../connection/walletRegistry';
import { adoptWalletToken } from '../connection/walletTokens';
import { isDesktop } from '../platform/platformKind';
import { torOnlyChosen } from '../platform/privacyMode';
import { embeddedChosen, ensureEmbedded, setEmbeddedChosen, setEmbeddedTor, stopEmbedded } from '../stores/phoneService';

/** The public service and the onion service are far away. */
const FAR_MS = 20_000;

/** Gives the address that answered; "" for the platform's own. The page is to be loaded again afterwards. */
export async function connectService(text: string, accessToken = ''): Promise<string> {
  const link: PairingLink | undefined = parsePairingLink(text);
  const bearer = link?.accessToken ?? accessToken.trim();
  const address = (link?.url ?? text).trim();
  const url = await testedBeforeLeaving(() => (address ? connectWalletd(address, bearer, undefined, link?.walletToken) : Promise.resolve('')));
  const token = link?.walletToken && adoptWalletToken(link.walletToken);
  if (token) upsertWallet(token);
  setWalletdBase(url);
  setWalletdBearer(url && bearer);
  return url;
}

/** On a desktop the remote service takes the place of the host's own. */
export async function connectFar(address: string): Promise<void> {
  const url = await testedBeforeLeaving(() => connectWalletd(address, '', FAR_MS));
  if (isDesktop()) setDesktopRemoteBase(url);
  setWalletdBase(url);
  setWalletdBearer('');
}

async function testedBeforeLeaving(test: () => Promise<string>): Promise<string> {
  if (!embeddedChosen()) return test();
  // With Tor for everything, the test itself would be refused.
  const tor = torOnlyChosen();
  if (tor) setEmbeddedChosen(false);
  try {
    const url = await test();
    setEmbeddedChosen(false);
    await stopEmbedded();
    return url;
  } catch (error) {
    if (tor) {
      setEmbeddedChosen(true);
      setEmbeddedTor(true);
      await ensureEmbedded().catch(() => {}); // the status loop tries again
    }
    throw error;
  }
}
