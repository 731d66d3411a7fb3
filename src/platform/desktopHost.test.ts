import { expect, test, vi } from 'vitest';
import { callHost, openUrl } from './desktopHost';

const install = (bridge: Partial<NonNullable<typeof globalThis.veshDesktop>>) => vi.stubGlobal('veshDesktop', bridge);

test.for([
  { refusal: 'Wrong passphrase.', what: 'a text' },
  { refusal: new Error('Wrong passphrase.'), what: 'an error' },
  { refusal: { message: 'Wrong passphrase.' }, what: 'an object that carries it' },
])('the reason of a refusal reaches the caller when it comes as $what', async ({ refusal }) => {
  install({ invoke: () => Promise.reject(refusal) });
  const error = await callHost('unlock', { passphrase: 'correct horse' }).catch((thrown: unknown) => thrown);
  expect(error).toBeInstanceOf(Error);
  expect(error).toHaveProperty('message', 'Wrong passphrase.');
});

test('without a desktop shell every command fails', async () => {
  await expect(callHost('wallet_config')).rejects.toThrow('no desktop shell');
});

test.for([
  { url: 'https://explorer.example/tx', opens: true },
  { url: 'MAILTO:help@vesh.example', opens: true },
  { url: 'file:///etc/passwd', opens: false },
  { url: 'javascript:alert(1)', opens: false },
])('$url opens in the system: $opens', async ({ url, opens }) => {
  const opened = vi.fn<(url: string) => Promise<void>>(async () => {});
  install({ openUrl: opened });
  await openUrl(url).catch(() => {});
  expect(opened).toHaveBeenCalledTimes(opens ? 1 : 0);
});
