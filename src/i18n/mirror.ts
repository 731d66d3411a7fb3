/** Makes a text 40% longer, as translations are, and leaves its {{names}} and <tags> alone. */
export function mirrorText(text: string): string {
  const letters = text.replace(/\{\{\w+\}\}|<[^>]*>/g, '').length;
  const added = Math.round(letters * 0.4);
  if (added === 0) return text;
  // Words of ordinary length, so that lines break where a translation's would.
  const filler = 'lorem ipsum dolor sit amet consectetur adipiscing elit sed do eiusmod tempor ';
  return `${text} ${filler.repeat(Math.ceil(added / filler.length)).slice(0, added).trim()}`;
}
