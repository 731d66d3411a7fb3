/** Undefined for what is no whole address. `URL.canParse` and `URL.parse` are missing in browsers that the app runs in. */
export function parseUrl(text: string): URL | undefined {
  try {
    return new URL(text);
  } catch {
    return undefined;
  }
}
