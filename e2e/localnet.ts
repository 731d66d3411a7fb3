import { join } from 'node:path';
import { readSecret } from '../localnet/network';
import { testNetwork, type TestNetwork } from '../localnet/testNetwork';

const root = join(import.meta.dirname, '..');

/** Each file of journeys has a local network of its own, with the built app: what one does to it, no other feels. */
export async function openNetwork(): Promise<TestNetwork> {
  const secret = await readSecret(join(root, '.localnet/network-key'));
  return testNetwork({ secret, site: join(root, 'dist'), firstBlocks: 2_000, blocksPerSecond: 1 });
}
