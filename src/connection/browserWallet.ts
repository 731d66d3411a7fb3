// The wallet that runs in this browser, as the transport sees it: it answers what a wallet service would be asked. The
// engine stands above this folder, so the shell plugs it in when the app starts.
import type { HistoryPage, PaymentProof, PreparedBundle, ProofVerdict, SubmitResult, WalletStatus } from './serviceRecords';

export interface BrowserWallet {
  /** "Run in this browser" is chosen: requests to the wallet service are answered here. */
  isOn(): boolean;
  /** This is a web page that can read the chain itself. */
  canRun(): boolean;
  /** Stores the choice. */
  setOn(on: boolean): Promise<void>;
  /** Ends the worker; requests that wait for it fail. */
  stop(): void;

  status(walletToken: string): Promise<WalletStatus>;
  /** `birthday`: 0 when unknown. */
  watch(fvkHex: string, birthday: number, walletToken: string): Promise<{ address: string }>;
  setPrivateSends(on: boolean, walletToken: string): Promise<{ recoverableHistory: true; privateSends: boolean }>;
  rescan(birthday: number, walletToken: string): Promise<{ rescanning: true }>;
  history(limit: number, offset: number, walletToken: string): Promise<HistoryPage>;
  prepare(order: BrowserOrder, walletToken: string): Promise<PreparedBundle>;
  submit(session: string, signature: string, walletToken: string): Promise<SubmitResult>;
  proofs(txid: string, walletToken: string): Promise<{ proofs: PaymentProof[] }>;
  checkProof(proof: Record<string, unknown>, walletToken: string): Promise<ProofVerdict>;
}

export interface BrowserOrder {
  /** One transaction pays them all. */
  payees: { to: string; amount_sompi: string; memo: string }[];
  /** One transaction may pay less than everything. */
  partial: boolean;
  /** Notes, of which the payment spends at least one. */
  oneOf?: string[];
}

let plugged: BrowserWallet | undefined;

export function plugBrowserWallet(wallet: BrowserWallet): void {
  plugged = wallet;
}

export function browserWallet(): BrowserWallet | undefined {
  return plugged;
}
