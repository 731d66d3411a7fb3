import { describe, expect, test } from 'vitest';
import { LANGUAGES } from '../src/i18n/languages.ts';
import type { Check } from './catalogRules.ts';
import { checkCatalog, framesOf, originalTexts, readCatalogs, readEnglishSources } from './catalogChecks.ts';

const catalogs = readCatalogs();
const english = catalogs.get('en')!;

test.for([...catalogs.keys()])('the texts of "%s" are in order', (code) => {
  expect(checkCatalog(code, catalogs.get(code)!, english)).toEqual([]);
});

test('each language of the app has its texts', () => {
  expect([...catalogs.keys()].toSorted()).toEqual(LANGUAGES.map(({ code }) => code).toSorted());
});

test('no English text stands in two sources', () => {
  const sources = [...readEnglishSources().values()];
  expect(sources.reduce((sum, { size }) => sum + size, 0)).toBe(english.size);
});

/** Stands for a Spanish translation: the English with other vowels, but for what every language keeps. */
function translate(code: string): Map<string, string> {
  const kept = /\{\{\w+\}\}|<[^>]*>|@@\w+@@|shielded history: VERIFIED|vesh(-wallet-backup-)?|\{"version"|[aeiouy]/gi;
  const other = (text: string) =>
    (text.includes('?') ? '¿' : '') + text.replace(kept, (part) => (part.length === 1 ? `${part}\u0308`.normalize() : part));
  return new Map(
    [...originalTexts(code, english)].map(([key, text]) => [
      key,
      key.startsWith('app.notesManage_') ? '{{count}} · mänägë' : other(text),
    ]),
  );
}

test.for([
  ['de', 4],
  ['es', 19],
  ['ru', 34],
  ['ar', 64],
] as const)('a translation to "%s" has %d forms more than the English', ([code, more]) => {
  expect(originalTexts(code, english).size).toBe(english.size + more);
});

describe('what the checks find', () => {
  test('is nothing in a sound translation', () => {
    expect(checkCatalog('es', translate('es'), english)).toEqual([]);
  });

  test.for<[Check, key: string, from: string | RegExp, to: string]>([
    ['form', 'send.paste', /.*/, ''],
    ['form', 'send.paste', /ä/, 'a\u0308'],
    ['names in braces', 'send.veshAmount', 'amount', 'betrag'],
    ['tags', 'send.payingContact', /<b>(.*)<\/b>/, '$1'],
    ['tags', 'send.payingContact', /<b>(.*)<\/b>/, '</b>$1<b>'],
    ['tags', 'send.payingContact', '{{name}}', '{{name}} {{ name }}'],
    ['tags', 'firstRunConnect.placeholderNative', '<lan-ip>', '<IP>'],
    ['plurals', 'status.aboutHours_many', '{{count}}', 'x {{count}}'],
    ['plurals', 'app.notesManage_few', 'mänägë', 'x'],
    ['symbols', 'detailShell.back', '←', '<-'],
    ['symbols', 'tray.quit', /$/, '.'],
    ['symbols', 'tray.quit', /$/, '!'],
    ['product word', 'tray.open', 'Vesh', 'VESH'],
    ['literals', 'nodeRunner.fillingSynced', 'VERIFIED', 'VERIFICADO'],
    ['literals', 'batchSend.decimalComma', '1.5', '1,5'],
    ['literals', 'batchSend.placeholder', ',', '،'],
    ['literals', 'syncDestination.publicService', '@@WALLET_HOST@@', 'wallet.example'],
    ['literals', 'wallets.defaultLabel', '{{n}}', '{{n}} 1'],
    ['edges', 'nodeRunner.currentlyFromDaa', ' ', ''],
    ['edges', 'walletSwitcher.active', /· (.*)/, '$1 ·'],
    ['labels', 'selfHost.trayNote', /“.*”/, '“”'],
    ['untranslated', 'send.paste', /.*/, 'Paste'],
    ['language', 'send.paste', /.*/, 'Usted puede'],
    ['numbers', 'lockScreen.errMinLength', /\d+/, '7'],
    ['opposites', 'chat.toast.muted', /.*/, 'Ünmütëd.'],
    ['language', 'send.paste', /$/, '\u200Bx'],
    ['language', 'send.paste', /$/, ' ٣'],
  ])('%s: %s with %s → "%s"', ([check, key, from, to]) => {
    const texts = translate('es');
    const spoiled = texts.get(key)!.replace(from, to);
    expect(spoiled).not.toBe(texts.get(key));
    const found = checkCatalog('es', texts.set(key, spoiled), english);
    expect(found).toContainEqual({ check, key, problem: expect.any(String) as string });
  });

  test('keys: one is missing, one is too much', () => {
    const texts = translate('es');
    texts.delete('send.paste');
    texts.set('send.past', 'x');
    expect(checkCatalog('es', texts, english).map(({ check, key }) => [check, key])).toEqual([
      ['keys', 'send.paste'],
      ['keys', 'send.past'],
    ]);
  });
});

test('texts that are put together can be read as a whole', () => {
  const frames = framesOf(english);
  expect(frames).toContain('appLockScreen.forgotLink: Forgot PIN?');
  expect(frames.join('\n')).not.toMatch(/undefined|\{\{(secret|source|button|tools|where)\}\}/);
});
