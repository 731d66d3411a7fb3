// Gives folders what they need of those above them.
import { plugBrowserWallet } from '../connection/browserWallet';
import { walletInBrowser } from '../engine/sync/mode';
import { plugForget } from '../stores/forgetters';

export function plugIn(): void {
  plugBrowserWallet(walletInBrowser);
  plugForget(async ({ address }) => (await import('../engine/sync/checkpoints')).forgetCheckpoints(address));
}
