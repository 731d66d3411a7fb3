// Judges a catalog of texts, English or translated, by all that a program can see. `node tools/checkCatalogs.mjs`
// prints what it finds.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import {
  type Check,
  FRAMES,
  type LanguageRules,
  LONGER_THAN_ENGLISH,
  MAY_END_SHORT,
  NAMED_LABELS,
  OPPOSITES,
} from './catalogRules.ts';

export interface Finding {
  check: Check;
  key: string;
  problem: string;
}

/** Full key to text, as far as it is one. */
export type Texts = ReadonlyMap<string, unknown>;

export function textsOf(catalog: object, path = ''): Map<string, unknown> {
  const texts = new Map<string, unknown>();
  for (const [key, value] of Object.entries(catalog) as [string, unknown][]) {
    if (typeof value !== 'object' || !value) texts.set(path + key, value);
    else for (const [deeper, text] of textsOf(value, `${path}${key}.`)) texts.set(deeper, text);
  }
  return texts;
}

const folder = new URL('../src/i18n/', import.meta.url);
const readTexts = (file: string) => textsOf(JSON.parse(readFileSync(new URL(file, folder), 'utf8')) as object);
const jsonFiles = (names: readonly string[]) => names.filter((name) => name.endsWith('.json')).toSorted();

/** The texts of each English source, by its name. */
export function readEnglishSources(): Map<string, Texts> {
  const files = jsonFiles(readdirSync(new URL('en', folder)));
  return new Map(files.map((file) => [file.replace('.json', ''), readTexts(`en/${file}`)]));
}

/** All catalogs by their language, English first. */
export function readCatalogs(): Map<string, Texts> {
  const english = new Map([...readEnglishSources().values()].flatMap((texts) => [...texts]));
  const translations = new URL('locales', folder);
  const files = existsSync(translations) ? jsonFiles(readdirSync(translations)) : [];
  return new Map([
    ['en', english],
    ...files.map((file) => [file.replace('.json', ''), readTexts(`locales/${file}`)] as const),
  ]);
}

const ruleFiles = import.meta.glob<LanguageRules>('./languages/*.ts', { eager: true, import: 'rules' });

export function checkCatalog(code: string, texts: Texts, english: Texts): Finding[] {
  const rules = ruleFiles[`./languages/${code}.ts`] ?? {};
  const findings: Finding[] = [];
  const report = (check: Check, key: string, problem: string) => {
    if (!rules.accepted?.[check]?.includes(key)) findings.push({ check, key, problem });
  };

  const originals = originalTexts(code, english);
  for (const key of originals.keys()) if (!texts.has(key)) report('keys', key, 'is missing');
  for (const [key, text] of texts) {
    const original = originals.get(key);
    if (typeof text !== 'string' || text === '') report('form', key, 'holds no text');
    else if (original === undefined) report('keys', key, 'is no key of this language');
    else {
      for (const [check, problem] of problemsOf(text, { key, original, rules, code })) report(check, key, problem);
    }
  }
  if (code !== 'en') checkPlurals(texts, rules, report);
  checkLabels(texts, report);
  checkOpposites(texts, report);
  return findings;
}

const ALL_FORMS = ['zero', 'one', 'two', 'few', 'many', 'other'];

/** All keys that a language has, each with the English text that it says. */
export function originalTexts(code: string, english: Texts): Map<string, string> {
  const originals = new Map(english) as Map<string, string>;
  for (const [key, text] of originals) {
    if (!key.endsWith('_other')) continue;
    const ofLanguage = new Intl.PluralRules(code).resolvedOptions().pluralCategories;
    const forms = key === 'app.notesManage_other' && code !== 'en' ? ALL_FORMS : ['one', ...ofLanguage];
    for (const form of forms) {
      const added = key.replace(/other$/, form);
      if (!originals.has(added)) originals.set(added, text);
    }
  }
  return originals;
}

/** What stands in a translation as often as in the English. */
const KEPT: readonly [check: Check, parts: RegExp][] = [
  ['names in braces', /\{\{\w+\}\}/g],
  ['tags', /<[^<>]*>/g],
  ['symbols', /[✓✗−≤⊕↗↻⬢⚡‖→←…·!]|\.{3}/g],
  ['product word', /vesh/gi],
  ['literals', /shielded history: VERIFIED|127\.0\.0\.1|8501|9050|9150|16110|-wallet-backup-|"version"|@@\w+@@|\n/g],
  ['literals', /1\.25|0\.5|1[.,]5/g], // amounts as the app reads them
];

/** Other texts are joined to these without a blank between. */
const JOINED_TEXTS = ['balanceHero.lastConfirmed', 'nodeRunner.currentlyFromDaa'];

/** Characters that nobody sees in an editor. */
const INVISIBLE = /[\u00A0\u00AD\u2000-\u200F\u2028-\u202F\u2060-\u206F\uFEFF]/gu;

interface TextFacts {
  key: string;
  original: string;
  rules: LanguageRules;
  code: string;
}

function* problemsOf(text: string, { key, original, rules, code }: TextFacts): Generator<[Check, string]> {
  if (text !== text.normalize('NFC')) yield ['form', 'is not in Unicode normal form C'];
  if (!tagsArePaired(text)) yield ['tags', 'has a tag without its other half'];
  const [stray] = text.replace(/\{\{\w+\}\}|<\/?(a|b|code|em)>|<br\/>|<lan-ip>|\{"version"/g, '').match(/[{}<>]/) ?? [];
  if (stray) yield ['tags', `holds a "${stray}" that belongs to no name and no tag`];
  if (/^\s|\s$/.test(text) !== JOINED_TEXTS.includes(key)) yield ['edges', 'begins or ends with a blank, or should'];
  if (text.startsWith('·') !== original.startsWith('·')) yield ['edges', 'begins with "·", or should'];
  if (key === 'wallets.defaultLabel' && /\p{Nd}/u.test(text)) yield ['literals', 'holds a digit'];

  for (const [check, parts] of KEPT) {
    if (check === 'symbols' && LONGER_THAN_ENGLISH.includes(key)) continue;
    const [has, wanted] = [text, original].map((one) => partsOf(one, parts, code));
    if (has !== wanted) yield [check, `has ${has || 'none'}, the English ${wanted || 'none'}`];
  }
  if (key === 'batchSend.placeholder' && partsOf(text, /,/g, code) !== partsOf(original, /,/g, code)) {
    yield ['literals', 'has other commas, which the app reads'];
  }
  const { stop = '.', digits, invisible = '', never } = rules;
  if (stop && !LONGER_THAN_ENGLISH.includes(key) && !MAY_END_SHORT.test(key) && endsWith(text, stop) !== endsWith(original, '.')) {
    yield ['symbols', 'ends a sentence where the English does not, or the other way round'];
  }
  if (code !== 'en' && text === original && hasWords(text)) yield ['untranslated', 'reads as in English'];
  if (rules.ownLetters && text !== original) {
    const [left] = wordsOf(text).filter((one) => /^\p{Script=Latin}{3,}$/u.test(one) && !NEUTRAL.has(one.toLowerCase()));
    if (left) yield ['untranslated', `holds the English "${left}"`];
  }
  const [has, wanted] = [text, original].map(numbersOf);
  if (has !== wanted && !LONGER_THAN_ENGLISH.includes(key)) yield ['numbers', `has ${has || 'none'}, the English ${wanted || 'none'}`];

  const foreign = text.replace(digits ?? '', '').match(/(?![0-9])\p{Nd}/u) ?? never?.exec(text.replace(/<[^>]*>/g, ''));
  if (foreign) yield ['language', `holds "${foreign[0]}"`];
  for (const [character] of text.matchAll(INVISIBLE)) {
    const name = character.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0');
    if (!invisible.includes(character)) yield ['language', `holds the invisible character U+${name}`];
  }
}

function partsOf(text: string, parts: RegExp, code: string): string {
  const found = text.match(parts) ?? [];
  const turned = ['ar', 'fa', 'ur'].includes(code); // a path through the app runs to the left there
  return found.map((part) => (turned && part === '←' ? '→' : part)).toSorted().join(' ');
}

function tagsArePaired(text: string): boolean {
  const open: string[] = [];
  for (const [, closing, name = ''] of text.matchAll(/<(\/?)(a|b|code|em)>/g)) {
    if (!closing) open.push(name);
    else if (open.pop() !== name) return false;
  }
  return open.length === 0;
}

function endsWith(text: string, stop: string): boolean {
  const bare = text.replace(/(?:<[^>]*>|[\s\u200F])+$/, '');
  return bare.endsWith(stop) && !bare.endsWith('...');
}

/** Whole numbers by their digits: "1,000", "1.000" and "১,০০০" are the same. */
function numbersOf(text: string): string {
  const plain = text.replace(/\{\{\w+\}\}/g, ' ').replace(/\p{Nd}/gu, (digit) => String(digitOf(digit)));
  return (plain.match(/\d+(?:[.,٬'\u00A0\u202F]\d+)*/g) ?? []).map((number) => number.replace(/\D/g, '')).toSorted().join(' ');
}

/** The digits of each script stand in a row of ten. */
function digitOf(character: string): number {
  let value = 0;
  for (let code = character.codePointAt(0)! - 1; value < 9 && /\p{Nd}/u.test(String.fromCodePoint(code)); code -= 1) value += 1;
  return value;
}

/** Names, units and formats that read the same in every language. In small letters. */
const NEUTRAL = new Set(
  (
    'ai android api asic atom base blake blockdag bps browser caddy cdn chromium cli cloudflare coinbase cpu csv ctrl ' +
    'daa discord dns fvk github grpc halo hash hex host http https hushwire internet ios ipad iphone json kas kaspa ' +
    'kheavyhash lan linux localhost macos mainnet mempool mhz mib nginx nonce ok onion orbot orchard path pid pin png port ' +
    'pow qr rest rpc rust safari sdk sig sinsemilla stratum tailscale tcp testnet tor tx txid typescript upnp url usb usd utc ' +
    'vardiff vesh vpn walletd wasm web wifi windows woocommerce wss'
  ).split(' '),
);

function hasWords(text: string): boolean {
  return wordsOf(text).some((word) => !NEUTRAL.has(word.toLowerCase()));
}

/** Without names in braces, tags, addresses, paths, and names of several words. */
function wordsOf(text: string): readonly string[] {
  const kept = /\{\{\w+\}\}|<[^>]*>|@@\w+@@|[!-~]*\/[!-~]*|shielded history: VERIFIED|"version"|Vesh Wallet|App Store|Face ID/g;
  return text.replace(kept, ' ').match(/\p{L}{2,}/gu) ?? [];
}

type Report = (check: Check, key: string, problem: string) => void;

function checkPlurals(texts: Texts, rules: LanguageRules, report: Report): void {
  for (const [key, text] of texts) {
    const other = texts.get(key.replace(/_[a-z]+$/, '_other'));
    if (rules.manyIsOther && key.endsWith('_many') && text !== other) report('plurals', key, 'differs from "_other"');
    else if (key.startsWith('app.notesManage_') && text !== other) report('plurals', key, 'differs from "_other"');
  }
}

/** Somebody who is told to press a button looks for the word that stands on it. */
function checkLabels(texts: Texts, report: Report): void {
  for (const [key, labels] of Object.entries(NAMED_LABELS)) {
    const text = String(texts.get(key)).toLowerCase();
    for (const label of labels) {
      const name = texts.get(label);
      if (typeof name !== 'string') continue; // reported already
      if (!text.includes(name.toLowerCase())) report('labels', key, `does not name "${name}" (${label})`);
    }
  }
}

function checkOpposites(texts: Texts, report: Report): void {
  for (const [one, other] of OPPOSITES) if (texts.get(one) === texts.get(other)) report('opposites', one, `reads like ${other}`);
}

/** The texts that others are put into, filled with each of them, for a person to read. */
export function framesOf(texts: Texts): string[] {
  const formsOf = (key: string) => (texts.has(key) ? [key] : [...texts.keys()].filter((one) => one.startsWith(`${key}_`)));
  const keys = new Set(FRAMES.flatMap(({ into }) => into));
  return [...keys].flatMap((key) => {
    let filled = [String(texts.get(key))];
    for (const { name, fragments, joint = '' } of FRAMES.filter(({ into }) => into.includes(key))) {
      const parts = fragments.flatMap(formsOf).map((part) => joint + String(texts.get(part)));
      filled = filled.flatMap((text) => parts.map((part) => text.replaceAll(`{{${name}}}`, part)));
    }
    return filled.map((text) => `${key}: ${text}`);
  });
}
