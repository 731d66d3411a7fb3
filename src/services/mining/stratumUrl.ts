/** Where a miner connects. `host` may name a port of its own. */
export function stratumUrlFor(host: string, port: string): string {
  const text = host.trim();
  const hasPort = /^\[[^\]]*\]:\d+$/.test(text) || (/^[^:]+:\d+$/.test(text) && !text.includes('//'));
  if (hasPort) return `stratum+tcp://${text}`;
  const isBareIPv6 = !text.startsWith('[') && text.split(':').length > 2;
  return `stratum+tcp://${isBareIPv6 ? `[${text}]` : text}:${port}`;
}

/** The host out of whatever address was pasted. */
export function cleanStratumHost(text: string): string {
  return text
    .trim()
    .replace(/^stratum\+tcp:\/\//i, '')
    .replace(/^https?:\/\//i, '')
    .replace(/\/$/, '');
}
