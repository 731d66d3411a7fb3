import { listWallets } from '../connection/walletRegistry';
import { rootSeed } from '../custody/deviceSeeds';
import type { LeavingWallet } from '../stores/forgetters';
import { CHAT_DB_NAME, deleteDmsOf } from './chatStore';
import { ensureChatEngine } from './keys';

/** Direct messages go with their wallet, unless another one here has the same key. */
export async function forgetMessages({ token, seed }: LeavingWallet): Promise<void> {
  const others = listWallets().filter((other) => other.token !== token);
  const seeds = await Promise.all(others.map((other) => rootSeed(other.token)));
  if (!seed || seeds.some((other) => other.trim() === seed.trim())) return;
  const databases = await indexedDB.databases?.();
  if (databases && !databases.some(({ name }) => name === CHAT_DB_NAME)) return; // nobody has chatted here
  const engine = await ensureChatEngine();
  await deleteDmsOf((await engine.chatIdentity(seed, 0)).pubkey_hex);
}
