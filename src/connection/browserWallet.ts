// The wallet that runs in this browser, as the transport sees it. The engine stands above this folder, so the shell
// plugs it in when the app starts.
import type { HistoryPage, WalletStatus } from './serviceRecords';

export interface BrowserWallet {
  /** "Run in this browser" is chosen: requests to the wallet service are answered here. */
  isOn(): boolean;
  /** This is a web page that can read the chain itself. */
  canRun(): boolean;
  /** Stores the choice. */
  setOn(on: boolean): Promise<void>;
  /** Ends the worker; requests that wait for it fail. */
  stop(): void;
  status(): Promise<WalletStatus>;
  watch(fvkHex: string, birthday: number): Promise<{ address: string }>;
  setPrivateSends(on: boolean): Promise<{ recoverableHistory: true; privateSends: boolean }>;
  rescan(birthday?: number): Promise<{ rescanning: true }>;
  history(limit: number, offset: number): Promise<HistoryPage>;
}

let plugged: BrowserWallet | undefined;

export function plugBrowserWallet(wallet: BrowserWallet): void {
  plugged = wallet;
}

export function browserWallet(): BrowserWallet | undefined {
  return plugged;
}
