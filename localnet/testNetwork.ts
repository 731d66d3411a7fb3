// A local network for the tests of one file: it ends with them.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll } from 'vitest';
import { type Control, controlOf } from './control';
import { listen, Troubles } from './http';
import { type Network, type NetworkOptions, startNetwork } from './network';

export interface TestNetwork extends Network {
  folder: string;
  control: Control;
}

/** Of the verifier, where a test names no other. */
export const TEST_SECRET = new Uint8Array(32).fill(7);

/** Its chain is short, and grows only when a test asks for blocks. */
export async function testNetwork(options: Partial<NetworkOptions> = {}): Promise<TestNetwork> {
  const folder = mkdtempSync(join(tmpdir(), 'localnet-'));
  const network = await startNetwork({ folder, secret: TEST_SECRET, firstBlocks: 0, blocksPerSecond: 0, ...options });
  afterAll(async () => {
    await network.stop();
    rmSync(folder, { recursive: true });
  });
  return { ...network, folder, control: controlOf(network.browser) };
}

/** A port that nobody uses at the moment. */
export async function freePort(): Promise<number> {
  const probe = await listen(0, {}, new Troubles());
  await probe.close();
  return probe.port;
}
