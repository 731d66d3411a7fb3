// Which names say that a secret follows, and the secrets that follow them in text.

const SECRET_FIELD =
  /seed|mnemonic|phrase|password|passwd|secret|fvk|view_?key|viewing|priv_?key|private_key|spend_?key|memo(?!ry)|signature|alpha|bundle|disclosure|spend_auth|sighash|cookie|authorization|bearer|credential|contact|^(?:pin|sigs?|body|text|value_text|label|note)$|^pin_|_pin$/;

/** Fields whose value never enters the log. */
export function isSecretField(name: string): boolean {
  return SECRET_FIELD.test(name.toLowerCase()) || SECRET_FIELD.test(inSnakeCase(name));
}

function inSnakeCase(name: string): string {
  return name.replace(/([a-z0-9])([A-Z])/g, '$1_$2').replaceAll('-', '_').toLowerCase();
}

/** In a sentence only these count: "note:" or "text:" may be followed by anything. */
const SECRET_WORD =
  /(?:^|_)(?:pins?|memo|seeds?|phrase|mnemonic|pass(?:phrase|word|wd)?|secret|token|bearer|authorization|cookie|fvk|sigs?|signature)(?:_|$)/;

const NAME = /([?&#;"']|\b)([a-z][\w-]{0,40})((?:\[\w{0,20}\])?["']?\s{0,4}[:=]\s{0,4})/gi;
/** What follows a name: a JSON text, or anything up to the next parameter or the stack of an error. */
const VALUE = /"(?:[^"\\]|\\[^])*"?|(?:(?!\n\s*at\s)[^&])+/y;

/** Secrets that stand behind their name: a URL's parameter, JSON, or a sentence ("wrong pin: 1234"). */
export function hideNamedSecrets(text: string): string {
  let clean = '';
  let seen = 0;
  for (const { 0: match, 1: before = '', 2: name = '', index } of text.matchAll(NAME)) {
    if (index < seen || !announcesSecret(name, before)) continue;
    VALUE.lastIndex = index + match.length;
    const value = VALUE.exec(text)?.[0] ?? '';
    clean += `${text.slice(seen, index + match.length)}[redacted]`;
    seen = index + match.length + value.length;
  }
  return (clean + text.slice(seen)).replace(/\b(bearer\s+)[\w.+/=~-]{16,}/gi, '$1[redacted]');
}

function announcesSecret(name: string, before: string): boolean {
  if (SECRET_WORD.test(inSnakeCase(name))) return true;
  // Pairing links call a wallet's token "wallet".
  return before !== '' && (isSecretField(name) || (name === 'wallet' && before !== '"'));
}
