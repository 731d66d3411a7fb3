// Draws the app's icons from the mark, into public/. To be run again when the mark changes: `node tools/icons.mjs`.
import { readFileSync } from 'node:fs';
import { chromium } from 'playwright-core';
import { findChromium } from './chromium.mjs';

const mark = readFileSync(new URL('../src/ui/mark.svg', import.meta.url), 'utf8');
const whole = mark.replace(/ rx="\d+"/, ''); // systems cut the corners themselves
/** They may cut a circle out of it: the mark stays in the middle four fifths. */
const roomy = whole.replace(/(<path.*\/>)/s, '<g transform="translate(3.2 3.2) scale(0.8)">$1</g>');

const icons = {
  'icon-192': [192, mark],
  'icon-512': [512, mark],
  'icon-512-maskable': [512, roomy],
  'apple-touch-icon': [180, whole],
};

const browser = await chromium.launch({ executablePath: findChromium() });
const page = await browser.newPage();
for (const [name, [size, drawing]] of Object.entries(icons)) {
  await page.setViewportSize({ width: size, height: size });
  await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>${drawing}`);
  await page.screenshot({ path: new URL(`../public/${name}.png`, import.meta.url).pathname, omitBackground: true });
}
await browser.close();
