// Every text of the app, looked up by its key. English comes with the code that shows it (`import '../i18n/en/chat'`);
// a translation is loaded whole, and English fills what it lacks.
import { useSyncExternalStore } from 'react';
import { hostOf, settings } from '../platform/settings';
import { HAS_MIRROR, MIRROR } from './languages';
import { mirrorText } from './mirror';

type Texts = { readonly [key: string]: string | Texts };
/** Namespaces, each with its texts and groups of texts. */
export type MessageCatalog = { readonly [namespace: string]: Texts };

type English = typeof import('./en/additions.json') &
  typeof import('./en/additions-chat.json') &
  typeof import('./en/additions-engine.json') &
  typeof import('./en/additions-explorer.json') &
  typeof import('./en/additions-services.json') &
  typeof import('./en/app-send.json') &
  typeof import('./en/app-settings.json') &
  typeof import('./en/app-shell.json') &
  typeof import('./en/app-wallet.json') &
  typeof import('./en/chat.json') &
  typeof import('./en/diagnostics.json') &
  typeof import('./en/language.json') &
  typeof import('./en/modules.json') &
  typeof import('./en/pages.json') &
  typeof import('./en/tools.json') &
  typeof import('./en/payproof.json') &
  typeof import('./en/screens.json') &
  typeof import('./en/start.json') &
  typeof import('./en/status.json');
type Keys<Level> = {
  [Key in keyof Level & string]: Level[Key] extends string ? WithoutPlural<Key> : `${Key}.${Keys<Level[Key]>}`;
}[keyof Level & string];
type WithoutPlural<Key extends string> = Key extends `${infer Base}_${'one' | 'other'}` ? Base : Key;

/** Namespace and key, joined by dots. The forms of a plural text have one key; `count` chooses among them. */
export type MessageKey = Keys<English>;

/** What stands in the text as {{name}}. Numbers, amounts and dates are formatted by the caller. */
export type MessageValues = Readonly<Record<string, string | number>>;

const catalogs = new Map<string, MessageCatalog>();
/** Another object each time, so that a catalog that came late is drawn too. */
let shown = { language: 'en' };
const listeners = new Set<() => void>();

/** The text in the user's language; the key itself where there is none. */
export function t(key: MessageKey, values: MessageValues = {}): string {
  return fillIn(findText(key, values['count']), values);
}

/** `t` for components: they are drawn again when the language changes. */
export function useT(): typeof t {
  useLanguage();
  return t;
}

export function useLanguage(): string {
  return useSyncExternalStore(onLanguageChange, () => shown).language;
}

export function currentLanguage(): string {
  return shown.language;
}

export function onLanguageChange(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Only `language.ts` chooses. */
export function showLanguage(code: string): void {
  shown = { language: code };
  for (const listener of listeners) listener();
}

export function hasCatalog(code: string): boolean {
  return catalogs.has(code);
}

/** Adds texts to a language. A namespace may come in several parts; a group of texts is replaced whole. */
export function addTexts(code: string, texts: MessageCatalog): void {
  const merged: Record<string, Texts> = { ...catalogs.get(code) };
  for (const [namespace, more] of Object.entries(texts)) merged[namespace] = { ...merged[namespace], ...more };
  catalogs.set(code, merged);
}

/** The text as it stands in the catalog, with its {{names}} and tags. */
export function findText(key: string, count?: unknown): string {
  const translated = lookUp(shown.language, key, count) || lookUp('en', key, count) || key;
  const text = HAS_MIRROR && shown.language === MIRROR.code ? mirrorText(translated) : translated;
  return text.includes('@@') ? text.replace(/@@(\w+)@@/g, (mark, name: string) => hostNames()[name] ?? mark) : text;
}

export function fillIn(text: string, values: MessageValues): string {
  return text.replace(/\{\{(\w+)\}\}/g, (mark, name: string) => String(values[name] ?? mark));
}

function lookUp(language: string, key: string, count: unknown): string | undefined {
  const path = key.split('.');
  const last = path.pop()!;
  let level: string | Texts | undefined = catalogs.get(language);
  for (const name of path) level = typeof level === 'object' && Object.hasOwn(level, name) ? level[name] : undefined;
  if (typeof level !== 'object') return undefined;
  const form = typeof count === 'number' ? level[`${last}_${pluralRules(language).select(count)}`] : undefined;
  const text = form || (Object.hasOwn(level, last) ? level[last] : undefined);
  return typeof text === 'string' ? text : undefined;
}

const rules = new Map<string, Intl.PluralRules>();

function pluralRules(language: string): Intl.PluralRules {
  const found = rules.get(language) ?? new Intl.PluralRules(language);
  rules.set(language, found);
  return found;
}

/** Three texts name the public services of this deployment. */
function hostNames(): Record<string, string> {
  return {
    WALLET_HOST: hostOf(settings.walletService),
    GATEWAY_HOST: hostOf(settings.chainGateway),
    EXPLORER_HOST: hostOf(settings.explorerSite),
  };
}
