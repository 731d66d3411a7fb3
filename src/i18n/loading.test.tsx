import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../tools/renderPage';
import { replaceClock } from '../platform/clock';
import { TestClock } from '../platform/testClock';
import './en/start';
import './en/status';
import { catalogFiles } from './languages';
import { currentLanguage, t, useT } from './translate';

const catalogs: Record<string, object> = {
  ar: { status: { aboutMinutes_other: '{{count}} دقائق', aboutMinutes_one: 'دقيقة' } },
  de: { tray: { open: 'Vesh Wallet öffnen' } },
  es: { tray: { open: 'Abrir Vesh Wallet' } },
};
for (const code of Object.keys(catalogs)) catalogFiles[`./locales/${code}.json`] = `/assets/${code}.json`;

type Language = typeof import('./language');
let language: Language;
/** What was asked of the network, and what is wrong with it. */
let fetched: string[];
let trouble: Promise<unknown> | undefined;

beforeEach(async () => {
  language = await import('./language'); // after the catalogs were put in place
  await language.setLanguage('en');
  localStorage.clear();
  fetched = [];
  trouble = undefined;
  vi.stubGlobal('fetch', async (file: string) => {
    fetched.push(file);
    await trouble;
    return Response.json(catalogs[file.slice(-7, -5)]);
  });
});
afterEach(() => replaceClock());

const speak = (...languages: string[]) => vi.stubGlobal('navigator', { languages });

test('the device decides until the user has chosen', () => {
  speak('sr', '', 'de-AT', 'es');
  expect(language.detectLanguage()).toBe('de');
  localStorage.setItem('lang', 'es');
  expect(language.detectLanguage()).toBe('es');
});

test('the first paint waits for a slow catalog for one second', async () => {
  const clock = new TestClock();
  speak('ar');
  trouble = new Promise(() => {});
  const painted = vi.fn<() => void>();
  void language.startLanguage().then(painted);
  await clock.pass(999);
  expect(painted).not.toHaveBeenCalled();
  await clock.pass(1);
  expect(painted).toHaveBeenCalled();
  expect([currentLanguage(), document.documentElement.dir, localStorage.getItem('lang')]).toEqual(['en', 'rtl', null]);
});

test('a slow catalog does not push aside the language that was chosen meanwhile', async () => {
  let arrive = () => {};
  trouble = new Promise<void>((resolve) => (arrive = resolve));
  const slow = language.setLanguage('de');
  trouble = undefined;
  await language.setLanguage('es');
  arrive();
  await slow;
  expect(t('tray.open')).toBe('Abrir Vesh Wallet');
  expect([localStorage.getItem('lang'), document.documentElement.lang]).toEqual(['es', 'es']);
});

test('a catalog that could not be had is asked for again when there is a network, and then drawn', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const Label = () => useT()('status.aboutMinutes', { count: 1 });
  const { host } = await renderPage(<Label />);
  trouble = Promise.reject(new Error('offline'));
  await happen(() => language.setLanguage('ar'));
  expect(host.textContent).toBe('about 1 minute');
  expect([localStorage.getItem('lang'), document.documentElement.dir]).toEqual(['ar', 'rtl']);
  expect(warn).toHaveBeenCalledWith('i18n: could not load ar', expect.any(Error));

  trouble = undefined;
  await happen(() => window.dispatchEvent(new Event('online')));
  expect(host.textContent).toBe('دقيقة');
  expect([0, 2, 3, 11, 100].map((count) => t('status.aboutMinutes', { count }))).toEqual(
    [0, 2, 3, 11, 100].map((count) => `${count} دقائق`), // one category each, all filled from "other"
  );

  await happen(() => language.setLanguage('en'));
  expect(document.documentElement.dir).toBe('ltr');
  await happen(() => language.setLanguage('ar'));
  expect(fetched).toEqual(['/assets/ar.json', '/', '/assets/ar.json']); // the failure, whether there is a new release, and the catalog
});
