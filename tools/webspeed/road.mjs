#!/usr/bin/env node
// road: walks through the wallet as a new user does, and tells what held the page up.
//
//   node road.mjs http://127.0.0.1:8500 --rounds 3
//
// For each step of the road it names the longest task on the page's thread; for a payment, how long it takes from
// "Confirm & send" to its row in the history, without the time in which the wallet service was thinking; and for a
// second visit, what was asked of the network.
import { execFileSync } from 'node:child_process';
import { parseArgs } from 'node:util';
import { chromium } from 'playwright-core';

const PIN = '284107';

const { values: options, positionals } = parseArgs({
  allowPositionals: true,
  options: { rounds: { type: 'string', default: '3' } },
});
const url = new URL(positionals[0]).origin;
const executablePath = execFileSync('which', ['chromium'], { encoding: 'utf8' }).trim();
// Whoever drives a browser lets it keep where each call came from. For that it would read all script a second time, in the
// middle of a task, and add 40 ms that no user waits for; with this flag it notes the places in the first reading.
const args = ['--js-flags=--no-enable-lazy-source-positions'];
const browser = await chromium.launch({ executablePath, args });

const rounds = [];
for (let round = 0; round < Number(options.rounds); round += 1) rounds.push(await walk());
await browser.close();

const median = (numbers) => numbers.toSorted((a, b) => a - b)[numbers.length >> 1];
const row = (title, take) => console.log(`| ${title.padEnd(36)} | ${median(rounds.map(take)).toFixed(0).padStart(5)} |`);
console.log(`| ${'longest task on the page, ms'.padEnd(36)} |       |\n|${'-'.repeat(38)}|------:|`);
for (const step of Object.keys(rounds[0].longest)) row(step, ({ longest }) => longest[step]);
row('"Confirm & send" to its row, ms', ({ sent }) => sent.whole);
row('  without the wallet service', ({ sent }) => sent.own);
console.log(`\nA second visit asks the network for: ${rounds[0].asked.join(', ')}`);

async function walk() {
  const longest = {};
  const context = await browser.newContext({ viewport: { width: 390, height: 844 } });
  await context.addInitScript(watchTasks);
  let page = await newTab(context);
  const button = (name) => page.getByRole('button', { name, exact: true });
  async function step(name, work) {
    await work();
    longest[name] = await longestTask(page);
  }
  const balance = () => page.locator('.figure', { hasText: 'VESH' }).first().waitFor();
  let words;

  await step('open', async () => {
    await page.goto(url);
    await button('Create new wallet').waitFor();
  });
  await step('create', async () => {
    await button('Create new wallet').click();
    await button('Tap to reveal').waitFor();
  });
  await step('back up', async () => {
    await button('Tap to reveal').click();
    words = await page.locator('.words li').allInnerTexts();
    await button("I've written it down").click();
    for (const question of await page.getByRole('radiogroup').all()) {
      const place = Number(/\d+/.exec(await question.getAttribute('aria-label'))[0]);
      await question.getByRole('radio', { name: words[place - 1], exact: true }).click();
    }
    await button('Confirm & open wallet').click();
    await page.locator('.figure', { hasText: '100VESH' }).waitFor();
  });
  let address;
  await step('receive', async () => {
    await button('Receive VESH').click();
    address = (await page.getByRole('dialog').locator('.address').innerText()).replaceAll(/\s/g, '');
    await button('Close').click();
  });
  let sent;
  await step('send', async () => {
    await button('Send VESH').click();
    await page.getByLabel('Recipient').fill(address);
    await page.getByRole('textbox', { name: 'Amount' }).fill('2.5');
    await button('Review payment').click();
    await button('Confirm & send').waitFor();
    await page.waitForTimeout(1_500); // the time it takes to read
    const timed = page.evaluate(timeOfPayment);
    await button('Confirm & send').click();
    sent = await timed;
  });
  await step('history', async () => {
    await page.locator('.txrow').first().click();
    await page.waitForTimeout(300);
  });
  await step('lock', async () => {
    await page.goto(`${url}/#/settings`);
    await page.getByRole('button', { name: /^App lock/ }).click();
    await button('Set a PIN or passphrase').click();
    await page.getByLabel('PIN', { exact: true }).fill(PIN);
    await page.getByLabel('Confirm').fill(PIN);
    await button('Turn on app lock').click();
    await button('Turn off app lock').waitFor();
  });

  await page.waitForFunction(() => navigator.serviceWorker.controller !== null);
  await page.close();
  const asked = [];
  const note = async (request) => {
    const { responseHeadersSize, responseBodySize } = await request.sizes();
    if (responseHeadersSize + responseBodySize > 0) asked.push(new URL(request.url()).pathname);
  };
  context.on('requestfinished', note);
  page = await newTab(context);
  await step('open again', async () => {
    await page.goto(url);
    await page.getByRole('heading', { name: 'Unlock Vesh' }).waitFor();
  });
  await step('unlock', async () => {
    await page.getByLabel('PIN', { exact: true }).fill(PIN);
    await button('Unlock').click();
    await balance();
  });
  await context.close();

  const other = await browser.newContext({ viewport: { width: 390, height: 844 } });
  await other.addInitScript(watchTasks);
  page = await newTab(other);
  await page.goto(url);
  await button('Import a recovery phrase').waitFor();
  await longestTask(page);
  await step('restore', async () => {
    await button('Import a recovery phrase').click();
    await page.getByLabel('Recovery phrase').fill(words.join(' '));
    await button('Import').click();
    await balance();
  });
  await other.close();
  return { longest, sent, asked: [...new Set(asked)] };
}

/** Its own start is not measured. */
async function newTab(context) {
  const page = await context.newPage();
  await page.waitForTimeout(1_000);
  return page;
}

/** Since it was last asked for. What runs on when a step is done belongs to it; the asking is a task of its own. */
async function longestTask(page) {
  const take = () => page.evaluate(() => globalThis.takeLongest());
  await page.waitForTimeout(500);
  const longest = await take();
  await page.waitForTimeout(100);
  await take();
  return longest;
}

/** Runs inside the page, before its own scripts. Tasks under 50 ms are not reported and count as 0. */
function watchTasks() {
  let longest = 0;
  const observer = new PerformanceObserver((list) => take(list.getEntries()));
  const take = (tasks) => (longest = Math.max(longest, ...tasks.map(({ duration }) => duration)));
  observer.observe({ type: 'longtask', buffered: true });
  globalThis.takeLongest = () => {
    take(observer.takeRecords());
    const taken = longest;
    longest = 0;
    return taken;
  };
}

/** Runs inside the page: from the next click until a new row stands in the history. */
async function timeOfPayment() {
  const rows = () => document.querySelectorAll('.txrow').length;
  const before = rows();
  const { timeStamp: start } = await new Promise((clicked) => addEventListener('click', clicked, { capture: true, once: true }));
  while (rows() === before) {
    if (performance.now() > start + 30_000) throw new Error('The payment did not get a row.');
    await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)));
  }
  const end = performance.now();
  let covered = start;
  let service = 0;
  for (const { startTime, responseEnd } of performance.getEntriesByType('resource').filter(({ name }) => name.includes('/daemon/'))) {
    const [from, to] = [Math.max(startTime, covered), Math.min(responseEnd, end)];
    if (to > from) service += to - from;
    covered = Math.max(covered, to);
  }
  return { whole: end - start, own: end - start - service };
}
