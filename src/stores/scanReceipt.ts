// What a wallet service has read of the chain for a wallet, on its way to the next service. That one then goes on where
// the former one stopped, instead of starting over.
import { walletdApi } from '../connection/endpoints';
import { normalizeBase, walletdBase } from '../connection/walletdBase';
import { ageMs, clock } from '../platform/clock';
import { getStored, setStored } from '../platform/storage';
import { fieldsOf, storedValue } from '../platform/storedValue';

interface ScanReceipt {
  address: string;
  receipt: string;
  /** DAA score that the service had reached. */
  scannedDaa: number;
  at: number;
  /** The service that made it. */
  from: string;
  lowBlock?: string;
}

/** The last service that named a foreign address for a wallet. */
const LIAR_KEY = 'vesh_foreign_address_from';
const MAX_RECEIPT_CHARS = 900_000;
const RECEIPT_TTL_MS = 14 * 86_400_000;
/** Whoever changes the connection waits no longer for a service that may be gone. */
const LONGEST_WAIT_MS = 5_000;

const stored = storedValue<ScanReceipt | undefined>({ key: 'vesh_scan_receipt_v1', read: readReceipt });

function readReceipt(value: unknown): ScanReceipt | undefined {
  const { address, receipt, scannedDaa, at, from, lowBlock } = fieldsOf(value);
  if (typeof address !== 'string' || typeof receipt !== 'string') return undefined;
  return {
    address,
    receipt,
    scannedDaa: Number(scannedDaa) || 0,
    at: Number(at) || 0,
    from: typeof from === 'string' ? from : '',
    ...(typeof lowBlock === 'string' && { lowBlock }),
  };
}

function receiptFor(address: string): ScanReceipt | undefined {
  const receipt = stored.get();
  if (receipt && ageMs(receipt.at) > RECEIPT_TTL_MS) stored.set(undefined);
  else if (address && receipt?.address === address) return receipt;
  return undefined;
}

/** Asks the service in use for the active wallet's receipt, before it is left. Never fails. */
export async function saveScanReceipt(address: string): Promise<void> {
  if (!address) return;
  const from = walletdBase();
  const ended = new AbortController();
  try {
    const answer = await Promise.race([walletdApi.scanReceiptExport(), clock.sleep(LONGEST_WAIT_MS, ended.signal)]);
    if (!answer?.receipt || answer.receipt.length > MAX_RECEIPT_CHARS || isLiar(from)) return;
    const { receipt, scannedDaa, lowBlock } = answer;
    stored.set({ address, receipt, scannedDaa, at: clock.now(), from, ...(typeof lowBlock === 'string' && { lowBlock }) });
  } catch {
    // The next service reads the chain itself.
  } finally {
    ended.abort();
  }
}

const isLiar = (base: string) => normalizeBase(base) === getStored(LIAR_KEY);

/** The service in use has named a foreign address: what it says of the wallet's past is not believed either. */
export function distrustReceipts(): void {
  setStored(LIAR_KEY, normalizeBase(walletdBase()));
  if (isLiar(stored.get()?.from ?? '')) stored.set(undefined);
}

/** Offers it to the service in use, once. Never fails. */
export async function importScanReceipt(address: string, walletToken: string): Promise<void> {
  const receipt = receiptFor(address);
  if (!receipt || normalizeBase(receipt.from) === normalizeBase(walletdBase())) return;
  stored.set(undefined);
  await walletdApi.scanReceiptImport(receipt.receipt, walletToken).catch(() => {}); // it reads the chain itself
}

/** For the wallet in this browser, which goes on from the block where the service had stopped. */
export function browserReceiptFor(address: string): { hex: string; lowBlock: string; scannedDaa: number } | undefined {
  const { receipt: hex, lowBlock, scannedDaa } = receiptFor(address) ?? {};
  return hex && lowBlock && scannedDaa !== undefined ? { hex, lowBlock, scannedDaa } : undefined;
}

export function forgetScanReceipt(address: string): void {
  if (stored.get()?.address === address) stored.set(undefined);
}
