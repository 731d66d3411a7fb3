// Shows the app in a language, for whoever writes or reads its texts: `node tools/showScreens.mjs de`. It walks through
// the main screens on two phones, finding each control by its key, saves a picture of each and names what is cut off.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { runnerImport } from 'vite';
import { findChromium } from './chromium.mjs';

const [code = 'en'] = process.argv.slice(2);
const { module } = await runnerImport('./tools/catalogChecks.ts', { configFile: false, logLevel: 'warn' });
const catalogs = module.readCatalogs();
const texts = catalogs.get(code);
if (!texts) throw new Error(`There is no src/i18n/locales/${code}.json`);
const t = (key) => texts.get(key) ?? catalogs.get('en').get(key);

const pictures = join(tmpdir(), `screens-${code}`);
mkdirSync(pictures, { recursive: true });
const data = mkdtempSync(join(tmpdir(), 'localnet-'));
const env = { ...process.env, PORT: '0', LOCALNET_DATA: data, LOCALNET_BLOCKS: '2000' };
const network = spawn('node', ['dist-localnet/main.js'], { env, stdio: ['ignore', 'pipe', 'inherit'] });
const [hello] = await once(network.stdout, 'data');
const [web, desktop] = String(hello).match(/http:\S+/g);
const shop = /vesh:\w+/.exec(String(hello))[0];
const browser = await chromium.launch({ executablePath: findChromium() });

try {
  for (const width of [390, 320]) await walk(width);
} finally {
  await browser.close();
  network.kill();
  await once(network, 'exit');
  rmSync(data, { recursive: true });
}
console.log(`The pictures lie in ${pictures}`);

async function walk(width) {
  const context = await browser.newContext({ viewport: { width, height: 800 } });
  await context.addInitScript((language) => localStorage.setItem('lang', language), code);
  const page = await context.newPage();
  page.setDefaultTimeout(15_000);
  const press = (key) => page.getByRole('button', { name: t(key), exact: true }).last().click();
  const show = async (name) => {
    await page.waitForTimeout(600);
    await page.screenshot({ path: join(pictures, `${width}-${name}.png`), fullPage: true });
    for (const what of await page.evaluate(cutOff)) console.log(`${width} ${name}: ${what}`);
  };
  const look = async (name, keys) => {
    for (const key of keys) await press(key);
    await show(name);
    await page.keyboard.press('Escape');
  };

  await page.goto(web);
  await page.getByRole('button', { name: t('onboard.createNew') }).waitFor();
  await show('01-welcome');
  await press('onboard.createNew');
  await press('seedBackup.reveal');
  await show('02-phrase');
  const words = await page.locator('.words li').allInnerTexts();
  await press('seedBackup.written');
  await show('03-quiz');
  for (const question of await page.getByRole('radiogroup').all()) {
    const place = Number(/\d+/.exec(await question.getAttribute('aria-label'))[0]);
    await question.getByRole('radio', { name: words[place - 1], exact: true }).click();
  }
  await press('seedBackup.confirmOpen');
  await page.locator('.figure', { hasText: '100' }).waitFor();
  await show('04-home');
  await look('05-receive', ['app.receiveAria']);
  await press('app.sendAria');
  await page.locator('.sheet input, .sheet textarea').first().fill(shop);
  await page.locator('.sheet input[inputmode="decimal"]').first().fill('2.5');
  await show('06-send');
  await press('send.reviewSend');
  await show('07-review');
  await press('send.confirmSend');
  await page.locator('.txrow', { hasText: '2.5' }).first().click();
  await show('08-payment');
  await page.keyboard.press('Escape');
  await openSettings();
  await show('09-settings');
  for (const path of ['explore', 'services', 'diagnostics']) await open(web, path);
  await page.goto(web);
  await page.locator('[data-diag="chat"]').click();
  await press('chat.consentEnable');
  await page.getByText(t('chat.state.live'), { exact: true }).waitFor();
  await show('11-chat');
  await press('chat.back');
  await page.goto(`${web}/#/?tab=batch`);
  await page.locator('textarea').first().waitFor();
  await show('12-tools');
  await openSettings();
  await press('appLockSetting.setSecret');
  const pins = page.locator('.input-pin');
  for (const place of [0, 1]) await pins.nth(place).fill('284107');
  await show('13-pin');
  await press('appLockSetting.turnOn');
  await page.getByRole('button', { name: t('appLockSetting.turnOff'), exact: true }).waitFor();
  await page.reload();
  await page.getByText(t('appLockScreen.title'), { exact: true }).waitFor();
  await show('14-lock');
  await page.goto(desktop);
  await page.getByRole('button', { name: t('firstRunNode.continue') }).first().click({ timeout: 5_000 }).catch(() => {});
  for (const path of ['node', 'mine', 'self-host']) await open(desktop, path);
  await context.close();

  async function openSettings() {
    await page.goto(`${web}/#/settings`);
    const closed = page.locator('.rows > div > .row[aria-expanded="false"]');
    await closed.first().waitFor();
    while ((await closed.count()) > 0) await closed.first().click();
  }
  async function open(address, path) {
    await page.goto(`${address}/#/${path}`);
    await show(`10-${path}`);
  }
}

/** Runs in the page. */
function cutOff() {
  const isWide = ({ scrollWidth, clientWidth }) => clientWidth > 1 && scrollWidth > clientWidth + 1;
  const pages = [document.documentElement, ...document.querySelectorAll('[role="dialog"], .sheet-body')];
  const controls = [...document.querySelectorAll('button, a, label, h1, h2, h3, [role="tab"]')].filter(
    (element) => getComputedStyle(element).overflowX !== 'visible' && isWide(element),
  );
  return [...pages.filter(isWide), ...controls].map((one) => `cut off: "${one.textContent.trim().slice(0, 60)}"`);
}
