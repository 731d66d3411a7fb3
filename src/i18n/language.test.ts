import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import './en/app-wallet';
import './en/start';
import './en/status';
import { gap } from './gap';
import { detectLanguage, fillPluralForms, formatDateTime, setLanguage } from './language';
import { LANGUAGES, matchLanguageTag } from './languages';
import { friendlyError, friendlyServerError } from './serverErrors';
import { addTexts, currentLanguage, showLanguage, t } from './translate';

afterEach(() => showLanguage('en'));

test.for([
  ['pt-PT', 'pt-BR'],
  ['zh-HK', 'zh-TW'],
  ['zh-Hant', 'zh-TW'],
  ['zh', 'zh-CN'],
  ['zh-SG', 'zh-CN'],
  ['ZH-tw', 'zh-TW'],
  ['en-GB', 'en'],
  ['de-AT', 'de'],
  ['sr', undefined],
])('a browser that asks for %s gets %s', ([tag, code]) => {
  expect(matchLanguageTag(tag!, LANGUAGES)).toBe(code);
});

describe('the start language', () => {
  const storage = new Map<string, string>();
  beforeEach(() => {
    storage.clear();
    vi.stubGlobal('localStorage', {
      getItem: (key: string) => storage.get(key) ?? null,
      setItem: (key: string, value: string) => void storage.set(key, value),
    });
  });

  test('is never one without a catalog', () => {
    vi.stubGlobal('navigator', { languages: ['sr', 'xx-XX'] });
    expect(detectLanguage()).toBe('en');
    storage.set('lang', 'klingon');
    expect(detectLanguage()).toBe('en');
  });

  test('is the chosen one; a choice that does not exist is English', async () => {
    await setLanguage('mirror');
    expect([currentLanguage(), storage.get('lang'), detectLanguage()]).toEqual(['mirror', 'mirror', 'mirror']);
    expect(t('tray.open')).toMatch(/^Open Vesh Wallet \S+/);
    await setLanguage('klingon');
    expect([currentLanguage(), storage.get('lang')]).toEqual(['en', 'en']);
  });
});

describe('texts', () => {
  test.for([
    [0, 'about 0 minutes'],
    [1, 'about 1 minute'],
    [2, 'about 2 minutes'],
  ] as const)('have the form for %d', ([count, text]) => {
    expect(t('status.aboutMinutes', { count })).toBe(text);
  });

  test('of a translation win, its empty ones and those it lacks are English', () => {
    addTexts('ru', fillPluralForms('ru', { tray: { open: 'Открыть', quit: '' }, status: { aboutMinutes_other: '{{count}} м' } }));
    showLanguage('ru');
    expect([t('tray.open'), t('tray.quit')]).toEqual(['Открыть', 'Quit and stop services']);
    expect([1, 2, 5].map((count) => t('status.aboutMinutes', { count }))).toEqual(['1 м', '2 м', '5 м']);
    expect(t('status.aboutHours', { count: 21 })).toBe('about 21 hours'); // Russian would say "one" here
  });

  test('that do not exist are a compiler error, and show their key', () => {
    // @ts-expect-error: no such key
    expect(t('tray.close')).toBe('tray.close');
  });

  test('take values as they are', () => {
    expect(t('serverError.alreadySent', { txid: '{{min}} $& <b>' })).toContain('(transaction {{min}} $& <b>…)');
  });
});

test.for([
  ['Ready.', 'Local only.', ' '],
  ['准备付款。', '只限此设备。', ''],
  ['正在签名…', '（第 1/2 笔）', ''],
  ['簽署中…', '(1 / 2)', ' '],
] as const)('"%s" and "%s" stand next to each other', ([before, after, between]) => {
  expect(gap(before, after)).toBe(between);
});

test('dates follow the language', () => {
  const date = Date.UTC(2026, 11, 24, 12);
  expect(formatDateTime(date, { month: 'long', timeZone: 'UTC' })).toBe('December');
  showLanguage('de');
  expect(formatDateTime(date, { month: 'long', timeZone: 'UTC' })).toBe('Dezember');
});

describe('errors of the service', () => {
  const hex = '0123456789abcdef';
  test.for([
    [`The payment was already sent (transaction ${hex}).`, 'serverError.alreadySent', { txid: '0123456789ab' }],
    ['cannot reach its node; still preparing other payments', 'serverError.noNode', {}],
    ['A NOTE MERGE WAS PREPARED BUT NEVER SENT 3 times; wait 12 min\n5 min', 'serverError.mergeCooldown', { min: '12' }],
    ['rejected transaction: nullifier already claimed', 'serverError.alreadyClaimed', {}],
  ] as const)('"%s" is said as %s', ([text, key, values]) => {
    expect(friendlyServerError(text)).toBe(t(key, values));
  });

  test.for([
    ['already sent (transaction 0123456)', 'already sent (transaction 0123456)'],
    [{ message: 'Something new.' }, 'Something new.'],
    [new Error(''), 'Error'],
    ['  ', '  '],
    [{}, t('send.unknownFailure')],
    [undefined, t('send.unknownFailure')],
    [404n, '404'],
  ])('%o is shown as "%s"', ([error, text]) => {
    expect(friendlyError(error)).toBe(text);
  });

  test('an endless one does not hold up the page', () => {
    const start = performance.now();
    friendlyServerError(`note merge was prepared but never sent ${'1'.repeat(1_000_000)}`);
    expect(performance.now() - start).toBeLessThan(2_000); // a careless pattern takes minutes
  });
});
