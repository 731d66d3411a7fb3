import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { controlOf } from './control';
import { TestWallet } from './testWallet';

const KILLS = process.env.SOAK ? 50 : 4;
const VESH = 100_000_000n;
const FEE = 3_000_000n;
const main = join(import.meta.dirname, '../dist-localnet/main.js');

/** As `npm start` does it, on other ports and with a short chain. */
async function start(folder: string, port: number): Promise<[ChildProcess, browser: string]> {
  const env = { ...process.env, LOCALNET_DATA: folder, LOCALNET_BLOCKS: '2000', PORT: String(port) };
  const child = spawn(process.execPath, [main], { env, stdio: ['ignore', 'pipe', 'inherit'] });
  let text = '';
  for await (const part of child.stdout) {
    text += part;
    const origin = /in a browser +(\S+)/.exec(text)?.[1];
    if (origin) return [child, origin];
  }
  throw new Error(`The local network did not start: ${text}`);
}

test(`killed ${KILLS} times between blocks and payments, it loses nothing and pays nothing twice`, async () => {
  const folder = mkdtempSync(join(tmpdir(), 'killed-'));
  let [child, origin] = await start(folder, 0);
  onTestFinished(async () => {
    const dies = once(child, 'exit');
    if (child.kill('SIGKILL')) await dies;
    rmSync(folder, { recursive: true });
  });
  const port = Number(new URL(origin).port);
  const [ann, ben] = [new TestWallet(`${origin}/daemon`), new TestWallet(`${origin}/daemon`)];
  await Promise.all([ann.open(), ben.open()]);

  let paid = 0n;
  for (let kill = 0; kill < KILLS; kill += 1) {
    const dies = once(child, 'exit');
    setTimeout(() => child.kill('SIGKILL'), Math.random() * 60);
    await payUntilItDies(ann, ben.address, `order-${kill}`);
    await dies;
    [child, origin] = await start(folder, port);
    expect(new URL(origin).port).toBe(String(port));

    // Nobody knows whether the last order went out. Asked again, it is paid now or was paid before.
    await ann.until(({ synced }) => synced === true);
    await payOnce(ann, ben.address, `order-${kill}`);
    paid += 1n;
    await controlOf(origin)('blocks', { count: 1_000 });
  }

  const expected = [100n * VESH - paid * (VESH + FEE), 100n * VESH + paid * VESH].map(String);
  const statuses = await Promise.all([ann, ben].map((wallet) => wallet.until(({ synced }) => synced === true)));
  expect(statuses.map(({ balance_sompi }) => balance_sompi)).toEqual(expected);
});

/** The same order over and over, as an impatient user would. */
async function payUntilItDies(from: TestWallet, to: string, request: string): Promise<void> {
  for (;;) {
    try {
      await payOnce(from, to, request);
    } catch {
      return;
    }
  }
}

async function payOnce(from: TestWallet, to: string, request: string): Promise<void> {
  await from.pay(to, VESH, { request }).catch((error: { already_sent?: object }) => {
    if (!error.already_sent) throw error;
  });
}
