// Steps that several journeys take.
import type { Page } from 'playwright-core';
import { TestWallet } from '../localnet/testWallet';

export const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

export const balance = (page: Page, coins: string) => page.locator('.figure', { hasText: `${coins}VESH` }).waitFor();

/** From the first screen to the wallet, and gives its phrase. The local network welcomes it with 100 coins. */
export async function makeWallet(page: Page): Promise<string[]> {
  await button(page, 'Create new wallet').click();
  await button(page, 'Tap to reveal').click();
  const words = await page.locator('.words li').allInnerTexts();
  await button(page, "I've written it down").click();
  for (const question of await page.getByRole('radiogroup').all()) {
    const place = Number(/\d+/.exec((await question.getAttribute('aria-label'))!)![0]);
    await question.getByRole('radio', { name: words[place - 1]!, exact: true }).click();
  }
  await button(page, 'Confirm & open wallet').click();
  await page.getByRole('heading', { name: 'Shielded balance' }).waitFor();
  return words;
}

/** A new one is welcomed with 100 coins, too. */
export async function importWallet(page: Page, phrase = new TestWallet('').phrase, coins = '100'): Promise<void> {
  await button(page, 'Import a recovery phrase').click();
  await page.getByLabel('Recovery phrase').fill(phrase);
  await button(page, 'Import').click();
  await balance(page, coins);
}

/** From the wallet to the review of a payment. */
export async function order(page: Page, to: string, amount: string): Promise<void> {
  await button(page, 'Send VESH').click();
  await page.getByLabel('Recipient').fill(to);
  await page.getByRole('textbox', { name: 'Amount' }).fill(amount);
  await button(page, 'Review payment').click();
}
