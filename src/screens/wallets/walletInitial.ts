/** What stands for a wallet in a circle: the number in its name, or else its first letter. */
export function initialOf(label: string): string {
  return /\d+/.exec(label)?.[0] ?? Array.from(label)[0] ?? '';
}
