// Payment proofs of a wallet that runs in this browser: the page looks the payment up on the chain by itself. What others
// say of its place is only where to look.
import type { PaymentProof, ProofVerdict } from '../../connection/serviceRecords';
import { ledgerReady, toHex } from '../../ledger/bytes';
import { readPage } from '../../ledger/chain';
import { readViewKey } from '../../ledger/keys';
import { paymentId } from '../../ledger/payment';
import { settings } from '../../platform/settings';
import { checkProof, type FoundPayment, proofsOf } from '../paymentProofs';
import { engineModule, readWaiting } from '../scanEngine';
import { ChainSources, PAGE_BLOCKS } from './chainSources';

/** The block that holds a payment, as an explorer names it. Undefined while it waits. */
export interface PaymentPlace {
  block: string;
  confirmations: number;
}

export type FindPlace = (txid: string) => Promise<PaymentPlace | undefined>;

/** `daa`: score of its block, if it is in one. */
export async function proofsHere(fvkHex: string, txid: string, daa: number | undefined): Promise<PaymentProof[]> {
  await ledgerReady;
  const found = await findOwn(txid, daa);
  return found ? proofsOf(readViewKey(fvkHex), txid, found.payment) : [];
}

/**
 * `own`: the payment is the wallet's own or was made to it, and only the gateway is asked, for far more than this payment.
 * Without a reason when nothing was found out.
 */
export async function checkProofHere(
  proof: Record<string, unknown>,
  own: { daa: number | undefined } | undefined,
  placeOf: FindPlace,
): Promise<ProofVerdict> {
  await ledgerReady;
  const txid = String(proof.txid);
  try {
    const found = await (own ? findOwn(txid, own.daa) : findByPlace(txid, await placeOf(txid)));
    if (found) return checkProof(proof, found);
  } catch {
    // Whoever does not answer says nothing against the proof.
  }
  return { valid: false };
}

async function findOwn(txid: string, daa: number | undefined): Promise<FoundPayment | undefined> {
  const chain = sources();
  const payment = await findNewest(chain, txid);
  if (payment) return { payment, confirmations: 0 };
  return daa === undefined ? undefined : findAt(chain, txid, daa);
}

async function findByPlace(txid: string, place: PaymentPlace | undefined): Promise<FoundPayment | undefined> {
  const chain = sources();
  const payment = await findNewest(chain, txid);
  if (payment) return { payment, confirmations: place?.confirmations ?? 0 };
  return place && findAt(chain, txid, (await chain.treeAt(place.block)).daa);
}

function sources(): ChainSources {
  const module = engineModule({ networkKey: settings.networkKey });
  return new ChainSources({ files: [], gateway: settings.chainGateway }, { module, signal: new AbortController().signal, onSlow() {} });
}

/** Among those that wait and those of the newest blocks, which the gateway does not show yet. */
const findNewest = async (chain: ChainSources, txid: string) =>
  readWaiting(await chain.mempool()).find((one) => toHex(paymentId(one)) === txid);

/** Begins at a round score: which block it is about, the gateway need not know. */
async function findAt(chain: ChainSources, txid: string, daa: number): Promise<FoundPayment | undefined> {
  let { block: after } = await chain.treeBelow(Math.max(1, daa - (daa % PAGE_BLOCKS)));
  for (;;) {
    const { blocks, count, tip } = readPage(await chain.page(after));
    for (const block of blocks()) {
      if (block.daa === daa) {
        const payment = block.payments.find((one) => toHex(paymentId(one)) === txid);
        return payment && { payment, confirmations: tip - daa + 1 };
      }
      after = toHex(block.hash);
    }
    if (count === 0) return undefined;
  }
}
