// Takes secrets and identifiers out of free text before the log keeps it.
import { isPrivateIPv4 } from './privacyMode';
import { pseudonym } from './pseudonym';
import { settings } from './settings';

/** Longest input that is looked at. What lies beyond it would be cut off anyway. */
const MAX_INPUT = 16_000;
/** No secret is longer, so none can hide half of itself at the end of a cut input. */
const MAX_SECRET = 1_000;

let knownTokens: readonly string[] = [];

/** Wallet tokens of this device. Typed ones can be short words, which no pattern would find. */
export function setKnownTokens(tokens: readonly (string | undefined)[]): void {
  knownTokens = tokens.filter((token) => token !== undefined && token.length >= 8) as string[];
}

export function scrubText(value: unknown, limit = 300): string {
  const text = String(value);
  if (text.length <= MAX_INPUT) return cut(scrub(text), limit);
  return cut(`${scrub(text.slice(0, MAX_INPUT)).slice(0, -MAX_SECRET)}…`, limit);
}

function scrub(input: string): string {
  let text = input;
  for (const token of knownTokens) text = replaceToken(text, token);
  if (isPlain(text)) return text;
  text = hideNamedSecrets(hidePhrases(text));
  return rules.reduce((scrubbed, rule) => rule(scrubbed), text);
}

/** Most texts are short names and outcomes that no rule could change. */
function isPlain(text: string): boolean {
  return text.length < 47 && !/[\d:@=]|[a-f]{16}|\.onion/i.test(text);
}

function replaceToken(text: string, token: string): string {
  const wanted = token.toLowerCase();
  const lower = text.toLowerCase();
  // Where lower case changes the length of a text, places in one are not places in the other.
  if (lower.length !== text.length) return text.split(token).join(`x:${pseudonym('secret', token)}`);
  let result = '';
  let from = 0;
  for (let at = lower.indexOf(wanted); at >= 0; at = lower.indexOf(wanted, from)) {
    result += `${text.slice(from, at)}x:${pseudonym('secret', token)}`;
    from = at + token.length;
  }
  return result + text.slice(from);
}

/**
 * Recovery phrases: 12 or more words of 3 to 8 letters in a row, whatever stands between them: blanks, line breaks,
 * commas, numbers, quotes, or any of these written for a URL or as JSON.
 */
function hidePhrases(text: string): string {
  const longestGap = 16;
  let result = '';
  let kept = 0;
  let words = 0;
  let start = 0;
  let end = 0;
  const close = () => {
    if (words >= 12) {
      result += `${text.slice(kept, start)}[phrase]`;
      kept = end;
    }
    words = 0;
  };
  for (const match of text.matchAll(/%(?:25)*[0-9a-f]{2}|\\[nrt]|[a-z]+/gi)) {
    const [part] = match;
    if (part.startsWith('%') || part.startsWith('\\')) continue;
    if (words > 0 && match.index - end > longestGap) close();
    if (part.length < 3 || part.length > 8) {
      close();
      continue;
    }
    if (words === 0) start = match.index;
    words += 1;
    end = match.index + part.length;
  }
  close();
  return result + text.slice(kept);
}

/** Names of fields whose value never enters the log. */
const SECRET_FIELD =
  /seed|mnemonic|phrase|password|passwd|secret|fvk|view_?key|viewing|priv_?key|private_key|spend_?key|memo|signature|alpha|bundle|disclosure|spend_auth|sighash|cookie|authorization|bearer|credential|contact|^(?:pin|sigs?|body|text|value_text|label|note)$|^pin_|_pin$/i;

export function isSecretField(name: string): boolean {
  return SECRET_FIELD.test(name);
}

/** In a sentence only these count: "note:" or "text:" may be followed by anything. */
const SECRET_WORD =
  /(?:^|_)(?:pins?|memo|seeds?|phrase|mnemonic|pass(?:phrase|word|wd)?|secret|token|bearer|authorization|cookie|fvk|sigs?|signature)(?:_|$)/;

const NAME = /(%(?:25)*[0-9a-f]{2}|[?&#;"']|\b)([a-z][\w-]*)((?:\\*["'])?\s{0,4}(?:[:=]|%(?:25)*3[ad])\s{0,4})/gi;
/** What follows a name: JSON, JSON within a text, or anything up to the next parameter or the stack of an error. */
const VALUE = /"(?:[^"\\]|\\[^])*"?|\\+"[^]*|(?:(?!%(?:25)*26|\n\s*at\s)[^&])+/y;

/** Secrets that stand behind their name: a URL's parameter, JSON, or a sentence ("wrong pin: 1234"). */
function hideNamedSecrets(text: string): string {
  let result = '';
  let from = 0;
  for (const { 0: match, 1: before = '', 2: name = '', index } of text.matchAll(NAME)) {
    const words = name.replace(/([a-z0-9])([A-Z])/g, '$1_$2').replaceAll('-', '_').toLowerCase();
    if (index < from || !(SECRET_WORD.test(words) || (before && isSecretField(words)))) continue;
    VALUE.lastIndex = index + match.length;
    const value = VALUE.exec(text)?.[0] ?? '';
    result += `${text.slice(from, index + match.length)}[redacted]`;
    from = index + match.length + value.length;
  }
  return result + text.slice(from);
}

/** Each looks at the whole text, in this order. None changes what another one has written. */
const rules: readonly ((text: string) => string)[] = [
  // Bytes written as numbers
  (text) => text.replace(/\b\d{1,3}(?:[,\s"':]{1,5}\d{1,3}){15,}\b/g, '[bytes]'),
  (text) => text.replace(ADDRESS, (address) => `addr:${pseudonym('addr', address.replace(/%3a/i, ':'))}`),
  (text) => text.replace(ONION, (host) => (isKnownHost(host) ? host : `onion:${pseudonym('host', host)}`)),
  // The last label has letters only, unlike the one in "1920x1080@1.5".
  (text) => text.replace(/[\w.%+-]+@[a-z0-9-]+(?:\.[a-z0-9-]+)*\.[a-z]{2,}/gi, '[email]'),
  (text) => text.replace(/\b[0-9a-f]{64}\b/gi, (hash) => (/[a-f]/i.test(hash) ? `h:${pseudonym('hash', hash)}` : hash)),
  (text) => text.replace(/[0-9a-f]{16,}/gi, (hex) => (/[a-f]/i.test(hex) ? `x:${pseudonym('hex', hex)}` : hex)),
  (text) => text.replace(/[a-z0-9+_=-]{32,}(?:\.onion)?/gi, hideToken),
  (text) => text.replace(/[a-z0-9+/=_-]{32,}/gi, (run) => (looksRandom(run) ? `b:${pseudonym('tok', run)}` : run)),
  (text) => text.replace(/\b\d{1,3}(?:\.\d{1,3}){3}\b/g, hideIPv4),
  (text) => text.replace(/(^|[^~\w.<>=-])(-?\d[\d,_]*(?:\.\d+)?)\s*(vesh|kas|sompi|tv)\b/gi, hideAmount),
];

const ADDRESS =
  /\b(?:vesh|veshtest|veshdev|veshsim|torvane|torvanetest|kaspa|kaspatest|kaspadev|kaspasim)(?::|%3a)[a-z0-9]{20,}/gi;
const ONION = /\b[a-z2-7]{16,56}\.onion\b/gi;

function hideToken(run: string): string {
  const onion = run.endsWith('.onion');
  const token = onion ? run.slice(0, -'.onion'.length) : run;
  if (!/\d/.test(token) || !/[a-z]/i.test(token)) return run;
  if (onion && isKnownHost(run)) return run;
  return `b:${pseudonym('tok', token)}${onion ? '.onion' : ''}`;
}

/** Tells base64 with slashes from a file's path: in 32 characters, its letter case and digits change about 20 times. */
function looksRandom(run: string): boolean {
  if (!run.includes('/')) return false;
  const kinds = Array.from(run, (char) => (/\d/.test(char) ? 0 : /[A-Z]/.test(char) ? 1 : /[a-z]/.test(char) ? 2 : 3));
  const changes = kinds.map((kind, place) => Number(place > 0 && kind !== kinds[place - 1]));
  let inWindow = 0;
  return changes.some((change, place) => {
    inWindow += change - (changes[place - 32] ?? 0);
    return inWindow >= 14;
  });
}

const USER_AGENT =
  /(?:Chrome|Chromium|CriOS|Edg|EdgA|EdgiOS|Edge|Firefox|FxiOS|OPR|Opera|Version|Safari|AppleWebKit|SamsungBrowser|YaBrowser|Electron|Gecko|Mobile)\/$/;

function hideIPv4(address: string, place: number, text: string): string {
  const [first = 0, second = 0] = address.split('.').map(Number);
  if (isKnownHost(address) || first > 255 || second > 255) return address;
  if (USER_AGENT.test(text.slice(Math.max(0, place - 20), place))) return address; // a browser's version
  return `${isPrivateIPv4(first, second) ? 'lan' : 'ip'}:${pseudonym('ip', address)}`;
}

function hideAmount(_: string, before: string, number: string, unit: string): string {
  const inSompi = unit.toLowerCase() === 'sompi';
  const amount = Number(number.replace(/[,_]/g, '')) / (inSompi ? 100_000_000 : 1);
  return `${before}~${magnitudeBucket(amount)} ${inSompi ? 'VESH' : unit.toUpperCase()}`;
}

export function isKnownHost(host: string): boolean {
  const name = host.toLowerCase();
  const { knownHosts, webDomain } = settings;
  return (
    name === 'localhost' ||
    name === '127.0.0.1' ||
    knownHosts.includes(name) ||
    (webDomain !== '' && (name === webDomain || name.endsWith(`.${webDomain}`)))
  );
}

const BUCKETS = [
  [0.001, '<0.001'],
  [0.01, '0.001-0.01'],
  [0.1, '0.01-0.1'],
  [1, '0.1-1'],
  [10, '1-10'],
  [100, '10-100'],
  [1_000, '100-1k'],
  [10_000, '1k-10k'],
  [100_000, '10k-100k'],
  [1_000_000, '100k-1M'],
] as const;

/** How large an amount of whole coins is, roughly. */
export function magnitudeBucket(amount: number): string {
  if (!Number.isFinite(amount)) return '?';
  if (amount === 0) return '0';
  const size = BUCKETS.find(([below]) => Math.abs(amount) < below)?.[1] ?? '>=1M';
  return amount < 0 ? `-${size}` : size;
}

function cut(text: string, limit: number): string {
  return text.length > limit ? `${text.slice(0, limit)}…` : text;
}
