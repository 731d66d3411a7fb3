// Everything that the app asks of the wallet service.
import { callHost } from '../platform/desktopHost';
import { isDesktop } from '../platform/platformKind';
import { privacyEndpoint } from '../platform/privacyMode';
import { settings } from '../platform/settings';
import { fieldsOf } from '../platform/storedValue';
import { validateHistory, validatePrepared, validateProofs, validateStatus, validateSubmit, validateVerdict } from './answerChecks';
import { fetchPrivately } from './privateHosts';
import type { HistoryPage, PaymentProof, PreparedBundle, ProofVerdict, ScanReceipt, SubmitResult, WalletStatus } from './serviceRecords';
import { TimeLimit } from './timeLimit';
import { credentials, walletdCall } from './transport';
import { cachedStatus } from './statusCache';
import { desktopRemoteBase, isLocalWalletd, walletdBase } from './walletdBase';
import { isUnusedToken } from './unusedTokens';
import { ensureWalletToken } from './walletTokens';

const USUAL_TIMEOUT_MS = 10_000;
export const LONG_CALL_TIMEOUT_MS = 180_000;
const LOCAL_STATUS_MS = 4_000;
const EXPLORER_MS = 4_000;

/** What a payment is prepared from. */
export interface PrepareOrder {
  fvkHex: string;
  to: string;
  amountSompi: bigint;
  /** Left out, the service chooses. */
  feeSompi?: number | undefined;
  memo?: string | undefined;
  /** One transaction may pay less than everything. */
  multi?: boolean | undefined;
  /** The same for each attempt at one payment, so that it goes out once. */
  requestId?: string;
  /** Commitments of notes: it is to spend at least one of them. */
  oneOf?: readonly string[] | undefined;
}

/** Where a call takes a wallet's token, the active wallet is meant without one. */
export const walletdApi = {
  async status(walletToken?: string): Promise<WalletStatus> {
    const timeoutMs = isLocalWalletd() ? LOCAL_STATUS_MS : USUAL_TIMEOUT_MS;
    const token = walletToken ?? ensureWalletToken();
    const status = validateStatus(await get('/api/status', timeoutMs, token));
    return isUnusedToken(token) ? { ...status, has_wallet: false, address: null } : status;
  },

  /** Has the service get ready for payments. */
  warm: () => post('/api/wallet/warm', {}, 15_000),

  /** Tells the service of a wallet, which it may never have heard of, or have forgotten. "Anonymous sends" goes along. */
  watch: async (fvkHex: string, birthday = 0, walletToken?: string, timeoutMs = LONG_CALL_TIMEOUT_MS): Promise<{ address: string }> => {
    const before = cachedStatus(walletToken); // the next status already comes from this service
    const watched = await post<{ address: string }>('/api/wallet/watch', { fvk_hex: fvkHex, birthday }, timeoutMs, walletToken);
    if (before?.private_sends && before.address === watched.address) {
      await walletdApi.setPrivateSends(true, walletToken).catch(() => {}); // the settings show whether it is on
    }
    return watched;
  },

  async prepare(order: PrepareOrder, walletToken?: string): Promise<PreparedBundle> {
    const body = {
      fvk_hex: order.fvkHex,
      to: order.to,
      amount_sompi: String(order.amountSompi),
      fee: order.feeSompi,
      memo: trimmed(order.memo),
      allow_partial: order.multi === true,
      request_id: order.requestId,
      one_of: order.oneOf,
    };
    return validatePrepared(await post('/api/wallet/prepare', body, 300_000, walletToken));
  },

  /** `sigs`: as the signer gave them. */
  async submit(session: string, sigs: object, walletToken?: string): Promise<SubmitResult> {
    return validateSubmit(await post('/api/wallet/submit', { session, sigs }, 60_000, walletToken));
  },

  async history(limit = 0, timeoutMs = 30_000, offset = 0, walletToken?: string): Promise<HistoryPage> {
    const asked = [limit > 0 && `limit=${limit}`, offset > 0 && `offset=${offset}`].filter(Boolean).join('&');
    return validateHistory(await get(`/api/wallet/history${asked && `?${asked}`}`, timeoutMs, walletToken));
  },

  setPrivateSends: (on: boolean, walletToken?: string) =>
    post<{ privateSends: boolean }>('/api/wallet/settings', { private_sends: on }, LONG_CALL_TIMEOUT_MS, walletToken),

  rescan: (birthday = 0, walletToken?: string) => post('/api/wallet/rescan', birthday ? { birthday } : {}, 30_000, walletToken),

  async proof(txid: string): Promise<{ proofs: PaymentProof[] }> {
    return validateProofs(await get(`/api/wallet/proof?txid=${encodeURIComponent(txid)}`, LONG_CALL_TIMEOUT_MS));
  },

  /** `proof`: as somebody pasted it. */
  async verifyProof(proof: object): Promise<ProofVerdict> {
    return validateVerdict(await post('/api/proof/verify', proof, 30_000));
  },

  scanReceiptExport: () => get<ScanReceipt>('/api/wallet/scan-receipt', 120_000),
  scanReceiptImport: (receipt: string, walletToken?: string) =>
    post<{ adopted: boolean }>('/api/wallet/scan-receipt', { receipt }, 120_000, walletToken),

  // For services that hold a wallet's keys. This app's wallets keep theirs on the device, so no screen asks these.
  send: (to: string, amountTv: string, fee?: number, memo?: string) =>
    post('/api/wallet/send', { to, amount_tv: amountTv, fee, memo: trimmed(memo) }, 300_000),
  sendMany: (payees: readonly object[], fee?: number) => post('/api/wallet/send_many', { payees, fee }, 900_000),
  consolidate: (fee?: number) => post('/api/wallet/consolidate', { fee }, 600_000),
  sign: (message: string) => post('/api/wallet/sign', { message }, 15_000),
  verify: (address: string, message: string, signature: string) => post('/api/verify', { address, message, signature }, 15_000),
};

function get<Answer extends object>(path: string, timeoutMs: number, walletToken?: string): Promise<Answer> {
  return walletdCall({ method: 'GET', path, timeoutMs, walletToken });
}

function post<Answer extends object>(path: string, body: object, timeoutMs: number, walletToken?: string): Promise<Answer> {
  return walletdCall({ method: 'POST', path, body, timeoutMs, walletToken });
}

const trimmed = (text = '') => text.trim() || undefined;

/** Has the service save how far it has scanned. The answer does not matter, and the page may be closing. */
export async function requestCheckpoint(): Promise<void> {
  const [method, path] = ['POST', '/api/checkpoint'];
  const walletToken = ensureWalletToken();
  try {
    if (isDesktop()) {
      const base = desktopRemoteBase() || null;
      await callHost('wallet_api_request', { method, path, body: null, walletToken, timeoutMs: USUAL_TIMEOUT_MS, base });
    } else {
      await fetchPrivately(walletdBase() + path, { method, headers: credentials(walletToken), keepalive: true });
    }
  } catch {
    // Less progress is saved, and scanned again.
  }
}

/** Asks the explorer about a payment. Nothing when it doesn't know, doesn't answer, or must not be asked. */
export async function fetchExplorerTx(txid: string): Promise<{ confirmations: number } | undefined> {
  const { confirmations } = await askExplorer(`/transactions/${encodeURIComponent(txid)}`);
  return typeof confirmations === 'number' ? { confirmations } : undefined;
}

/** The chain's end, a DAA score, as the explorer sees it; 0 when it doesn't say. */
export async function fetchExplorerTip(): Promise<number> {
  const { virtualDaaScore } = await askExplorer('/info/blockdag');
  return Number(virtualDaaScore) || 0;
}

async function askExplorer(path: string): Promise<Readonly<Record<string, unknown>>> {
  const explorer = privacyEndpoint('/chain', settings.explorer);
  if (!explorer) return {};
  const limit = new TimeLimit(EXPLORER_MS);
  try {
    const response = await fetchPrivately(explorer + path, { signal: limit.signal });
    return fieldsOf(response.ok && (await response.json()));
  } catch {
    return {};
  } finally {
    limit.stop();
  }
}
