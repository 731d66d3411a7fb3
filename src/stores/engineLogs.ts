// The wallet engine's own log, for people who help.
import { knownWalletTokens } from '../connection/walletRegistry';
import { parseLogLine, engineLinePart } from '../platform/engineLogLines';
import { isLogPartOn } from '../platform/logParts';
import { isDesktop, isPhoneApp } from '../platform/platformKind';
import { phonePlugin } from '../platform/phoneShell';
import { desktopServices } from './desktopServices';
import { engineExitHistory } from './phoneService';

/** Without the parts that are switched off, and with wallet tokens masked. Empty where there is no engine to read. */
export async function engineLogs(): Promise<string> {
  if (isPhoneApp()) return scrubWalletTokens(await phoneLogs(), knownWalletTokens());
  return isDesktop() ? scrubWalletTokens(await desktopLogs(), knownWalletTokens()) : '';
}

async function phoneLogs(): Promise<string> {
  const log = await phonePlugin('EmbeddedEngine')
    .logs()
    .catch(() => ({ text: '' }));
  return (await engineExitHistory()) + filterEngineLogText(log.text);
}

async function desktopLogs(): Promise<string> {
  const lines = await desktopServices.logs('wallet-engine', 400).catch(() => []);
  const timeOf = (ms: number) => new Date(ms).toISOString().slice(11, 19);
  return filterEngineLogText(lines.map(({ at_unix_ms, line }) => `${timeOf(at_unix_ms)} ${line}`).join('\n'));
}

/** Warnings, errors and lines of another form always stay. */
export function filterEngineLogText(text: string): string {
  const stays = (line: string) => {
    if (/\[(?:ERROR|WARN)/.test(line) || !/^(?:[\d:]+ )?\[\w/.test(line)) return true;
    return isLogPartOn(engineLinePart(parseLogLine(line)));
  };
  return text.split('\n').filter(stays).join('\n');
}

/** Whoever has a whole token can read the wallet. */
export function scrubWalletTokens(text: string, tokens: readonly string[]): string {
  const longestFirst = tokens.filter((token) => token.length >= 16).sort((a, b) => b.length - a.length);
  if (longestFirst.length === 0) return text;
  return text.replace(new RegExp(longestFirst.join('|'), 'gi'), (token) => `${token.slice(0, 6)}…[redacted]`);
}
