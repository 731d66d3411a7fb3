// Everything the wallet does with a spending key happens on this device, behind these functions. The first call of any
// of them loads the signer.
import '../i18n/en/start';
import { t } from '../i18n/translate';
import type { Network } from '../ledger/keys';
import type { Draft, Order, Traces } from '../ledger/payment';
import { clock } from '../platform/clock';
import { logError, logEvent } from '../platform/eventLog';
import { appLockShut, onAppLock } from './vault';

type Signer = typeof import('./signerModule');

/** What the device's signature looks like is the network's business: it is passed on as it is. */
export type PaymentSignatures = object;

let loading: Promise<Signer> | undefined;

/** Callers may ask early, to have it ready. A load that failed stays failed until the page is loaded again. */
export function ensureSigner(): Promise<Signer> {
  loading ??= load();
  return loading;
}

async function load(): Promise<Signer> {
  const start = clock.pageNow();
  const signer = await import('./signerModule');
  const loaded = clock.pageNow();
  try {
    await signer.ready;
  } catch (error) {
    logError('signer', 'load_failed', error);
    throw error;
  }
  onAppLock(signer.forgetPhrase);
  const end = clock.pageNow();
  const fields = { chunk_ms: Math.round(loaded - start), decode_ms: 0, instantiate_ms: Math.round(end - loaded) };
  logEvent('signer', 'load', fields, { dur: end - start, withAction: false });
  return signer;
}

/** The signer remembers the last phrase, but not behind a shut lock: a payment may go on there. */
async function withSeed<Result>(seed: string, work: (signer: Signer, seed: string) => Result): Promise<Result> {
  const signer = await ensureSigner();
  await signer.preparePhrase(seed);
  try {
    return work(signer, seed.trim());
  } finally {
    if (appLockShut()) signer.forgetPhrase();
  }
}

export async function newWalletMnemonic(network: Network): Promise<{ mnemonic: string; address: string }> {
  const mnemonic = (await ensureSigner()).new_mnemonic();
  return { mnemonic, address: await addressFromSeed(mnemonic, network) };
}

export async function isValidMnemonic(text: string): Promise<boolean> {
  return (await ensureSigner()).is_valid_mnemonic(text);
}

/** A spending key by itself, as older wallets have it. */
export function isSeedHex(text: string): boolean {
  return /^[0-9a-f]{64}$/i.test(text.trim());
}

export function addressFromSeed(seed: string, network: Network): Promise<string> {
  return withSeed(seed, (signer, key) => signer.address_from_seed(key, network));
}

export function accountSeedHex(mnemonic: string, index: number): Promise<string> {
  return withSeed(mnemonic, (signer, phrase) => signer.account_seed_hex(phrase, index));
}

export function accountAddress(mnemonic: string, network: Network, index: number): Promise<string> {
  return withSeed(mnemonic, (signer, phrase) => signer.account_address(phrase, network, index));
}

/** The full viewing key: whoever has it sees the wallet, but cannot spend. */
export function fvkHex(seed: string): Promise<string> {
  return withSeed(seed, (signer, key) => signer.fvk_hex(key));
}

export async function signMessage(
  seed: string,
  network: Network,
  message: string,
): Promise<{ address: string; signatureHex: string }> {
  const { address, signature_hex } = await withSeed(seed, (signer, key) => signer.sign(key, network, message));
  return { address, signatureHex: signature_hex };
}

export async function verifyMessage(address: string, message: string, signature: string): Promise<boolean> {
  return (await ensureSigner()).verify(address.trim(), message, signature.trim());
}

/** With its checksum: one letter that was mistyped, and it is none. */
export async function isAddress(text: string, network: Network): Promise<boolean> {
  return (await ensureSigner()).network_of_address(text) === network;
}

/** As the wallet service answers it. */
interface Prepared {
  bundle_hex: string;
  disclosure: unknown;
  spend_auth: unknown;
}

/** What a prepared payment would be known by on the chain. */
export async function paymentTraces(fvk: string, prepared: Prepared): Promise<Traces> {
  return (await ensureSigner()).payment_traces(fvk, prepared as Draft, clock.now());
}

/** What the user ordered, and what the wallet service made of it. */
export interface PaymentToSign {
  network: Network;
  recipient: string;
  amountSompi: bigint;
  maxFeeSompi: bigint;
  /** The memo that was sent to be prepared, "" for none: shops tell payers apart by it. */
  memo: string;
  bundleHex: string;
  disclosureJson: string;
  spendAuthJson: string;
}

/** Fails, with the reason in the user's language, when the prepared payment is not the one ordered. */
export function verifyAndSignPayment(seed: string, payment: PaymentToSign): Promise<PaymentSignatures> {
  return signWith(seed, (signer, key) =>
    signer.verify_and_sign_payment(
      key,
      payment.network,
      payment.recipient,
      payment.amountSompi,
      payment.maxFeeSompi,
      payment.bundleHex,
      payment.disclosureJson,
      payment.spendAuthJson,
      payment.memo,
    ),
  );
}

/** The same for one transaction that pays several. */
export function verifyAndSignPayees(seed: string, order: Order, prepared: Prepared): Promise<PaymentSignatures> {
  return signWith(seed, (signer, key) => signer.verify_and_sign_payees(key, order, prepared as Draft));
}

async function signWith(seed: string, sign: (signer: Signer, key: string) => string): Promise<PaymentSignatures> {
  const signer = await ensureSigner();
  try {
    return JSON.parse(await withSeed(seed, sign));
  } catch (error) {
    if (!(error instanceof signer.PaymentRefusedError)) throw error;
    logEvent('signer', 'refused', { code: error.code }, { lvl: 'warn' });
    throw new Error(t(error.code === 'expiry' ? 'signerError.expiry' : 'signerError.changed'), { cause: error });
  }
}
