import { expect, inject } from 'vitest';
import { barriers, test } from './browser';

const { browser, desktop, android, ios } = inject('network');

test.for([
  ['a browser', browser, 'undefined undefined'],
  ['the desktop shell', desktop, 'object undefined'],
  ['the Android shell', android, 'undefined object'],
  ['the iPhone shell', ios, 'undefined object'],
] as const)('the app opens in %s', async ([, address, shells], { phone }) => {
  await phone.goto(address);
  expect(await phone.textContent('h1')).toBe('Welcome');
  expect(await phone.evaluate(() => `${typeof globalThis.veshDesktop} ${typeof globalThis.veshPhone}`)).toBe(shells);
  expect(await barriers(phone)).toEqual([]);
});

test('it speaks the language that was chosen, from right to left too', async ({ desk }) => {
  await desk.goto(browser);
  await desk.evaluate(() => localStorage.setItem('lang', 'mirror'));
  await desk.reload();
  await desk.waitForSelector('h1');
  expect(await desk.getAttribute('html', 'dir')).toBe('rtl');
  expect(await desk.textContent('h1')).not.toBe('Welcome');
  expect(await barriers(desk)).toEqual([]);
});
