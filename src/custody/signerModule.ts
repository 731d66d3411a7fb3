// What needs a spending key. Loaded on first use, with the cryptography it stands on.
import { fromHex, ledgerReady, toHex } from '../ledger/bytes';
import {
  accountKey,
  addressOf,
  forgetSeed,
  isPhrase,
  type Network,
  newPhrase,
  readAddress,
  readViewKey,
  rememberSeed,
  signMessage,
  spendKey,
  verifyMessage,
  viewKeyHex,
  viewKeyOf,
} from '../ledger/keys';
import { type Draft, type Order, signPayment, type Traces, tracesOf } from '../ledger/payment';

export { PaymentRefusedError } from '../ledger/payment';

export const ready = ledgerReady;

export const forgetPhrase = forgetSeed;

/** Has the platform derive the seed of a phrase: in script it would hold the page for 60 ms, as it does where a page without https has no `crypto.subtle`. */
export async function preparePhrase(text: string): Promise<void> {
  if (globalThis.crypto.subtle && isPhrase(text)) await rememberSeed(text, deriveSeed);
}

/** BIP39: PBKDF2 with HMAC-SHA512, 2,048 rounds, salted with "mnemonic" and an empty passphrase. */
async function deriveSeed(words: string): Promise<Uint8Array> {
  const encode = (text: string) => new TextEncoder().encode(text.normalize('NFKD'));
  const key = await crypto.subtle.importKey('raw', encode(words), 'PBKDF2', false, ['deriveBits']);
  const method = { name: 'PBKDF2', hash: 'SHA-512', salt: encode('mnemonic'), iterations: 2_048 };
  return new Uint8Array(await crypto.subtle.deriveBits(method, key, 512));
}

export const new_mnemonic = newPhrase;

export const is_valid_mnemonic = isPhrase;

export function address_from_seed(seed: string, network: Network): string {
  return addressOf(viewKeyOf(spendKey(seed)).self, network);
}

export function account_seed_hex(mnemonic: string, account: number): string {
  return toHex(accountKey(mnemonic, account));
}

export function account_address(mnemonic: string, network: Network, account: number): string {
  return addressOf(viewKeyOf(accountKey(mnemonic, account)).self, network);
}

export function fvk_hex(seed: string): string {
  return viewKeyHex(viewKeyOf(spendKey(seed)));
}

export function sign(seed: string, network: Network, message: string) {
  return { address: address_from_seed(seed, network), signature_hex: signMessage(spendKey(seed), message) };
}

export const verify = verifyMessage;

/** Undefined for what is no address. */
export function network_of_address(text: string): Network | undefined {
  try {
    return readAddress(text).network;
  } catch {
    return undefined;
  }
}

/** For a prepared payment that was signed: until then nobody has checked what it says of itself. */
export function payment_traces(fvkHex: string, draft: Draft, now: number): Traces {
  return tracesOf(readViewKey(fvkHex), draft, now);
}

/** Signs only what it would have made itself. A memo that is left out is not compared. */
export function verify_and_sign_payment(
  seed: string,
  network: Network,
  recipient: string,
  amountSompi: bigint,
  maxFeeSompi: bigint,
  bundleHex: string,
  disclosureJson: string,
  spendAuthJson: string,
  memo?: string,
): string {
  const draft: Draft = {
    bundle_hex: bundleHex,
    disclosure: JSON.parse(disclosureJson) as Draft['disclosure'],
    spend_auth: JSON.parse(spendAuthJson) as Draft['spend_auth'],
  };
  fromHex(bundleHex); // complains of anything else before the payment is read
  const payee = { to: recipient, amount: amountSompi, ...(memo !== undefined && { memo }) };
  return verify_and_sign_payees(seed, { network, payees: [payee], maxFee: maxFeeSompi }, draft);
}

/** One transaction that pays several. */
export function verify_and_sign_payees(seed: string, order: Order, draft: Draft): string {
  return JSON.stringify({ signature: signPayment(spendKey(seed), draft, order) });
}
