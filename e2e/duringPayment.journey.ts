// What happens around a payment must neither make it nor hide how it ended.
import { expect, inject } from 'vitest';
import { controlOf } from '../localnet/control';
import { TestWallet } from '../localnet/testWallet';
import { test } from './browser';

const { browser } = inject('network');

test('a double click pays nothing, and a payment that runs keeps its sheet', async ({ context }) => {
  // In a profile of its own: the browser complains about failed requests, as it should.
  const other = await context.browser()!.newContext({ viewport: { width: 390, height: 844 } });
  const page = await other.newPage();
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const wallet = await new TestWallet(`${browser}/daemon`).open();
  await page.goto(browser);
  await button('Import a recovery phrase').click();
  await page.getByLabel('Recovery phrase').fill(wallet.phrase);
  await button('Import').click();
  await page.locator('.figure', { hasText: '100VESH' }).waitFor();

  await button('Send VESH').click();
  await page.getByLabel('Recipient').fill(wallet.address);
  await page.getByRole('textbox', { name: 'Amount' }).fill('2.5');
  const { x, y, width, height } = (await button('Review payment').boundingBox())!;
  await page.mouse.dblclick(x + width * 0.7, y + height / 2); // where "Confirm & send" will be
  await button('Confirm & send').and(page.locator(':enabled')).waitFor();

  await controlOf(browser)('trouble', { route: '/submit', delayMs: 500, status: 502, body: '<h1>Bad gateway</h1>' });
  await button('Confirm & send').click();
  await page.getByText('Broadcasting…').first().waitFor();
  await page.evaluate(() => (location.hash = '#/?tab=receive'));
  await page.getByText('cannot tell whether it went out').waitFor();
  expect(await page.getByRole('textbox', { name: 'Amount' }).inputValue()).toBe('2.5');
  await other.close();
});
