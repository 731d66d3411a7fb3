// Payment proofs of a wallet that runs in this browser: the page looks the payment up on the chain by itself. What others
// say of its place is only where to look.
import type { PaymentProof, ProofVerdict } from '../../connection/serviceRecords';
import { fromHex, ledgerReady, Reader, toHex } from '../../ledger/bytes';
import { readPage } from '../../ledger/chain';
import { readViewKey } from '../../ledger/keys';
import { type Payment, paymentId, readPayment } from '../../ledger/payment';
import { settings } from '../../platform/settings';
import { checkProof, type FoundPayment, proofsOf } from '../paymentProofs';
import { engineModule } from '../scanEngine';
import { ChainSources } from './chainSources';

/** The block that holds a payment, as an explorer names it. Undefined while it waits. */
export interface PaymentPlace {
  block: string;
  confirmations: number;
}

/** `daa`: score of its block, if it is in one. */
export async function proofsHere(fvkHex: string, txid: string, daa: number | undefined): Promise<PaymentProof[]> {
  await ledgerReady;
  const chain = sources();
  const payment = (await findNewest(chain, txid)) ?? (daa && (await findAt(chain, txid, daa))?.payment);
  return payment ? proofsOf(readViewKey(fvkHex), txid, payment) : [];
}

/** Without a reason when nothing was found out. */
export async function checkProofHere(
  proof: Record<string, unknown>,
  placeOf: (txid: string) => Promise<PaymentPlace | undefined>,
): Promise<ProofVerdict> {
  await ledgerReady;
  const txid = String(proof.txid);
  try {
    const found = await findByPlace(txid, await placeOf(txid));
    if (found) return checkProof(proof, found);
  } catch {
    // Whoever does not answer says nothing against the proof.
  }
  return { valid: false };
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
async function findNewest(chain: ChainSources, txid: string): Promise<Payment | undefined> {
  const waiting = JSON.parse(await chain.mempool()) as string[];
  return waiting.map((text) => readPayment(new Reader(fromHex(text)))).find((one) => toHex(paymentId(one)) === txid);
}

async function findAt(chain: ChainSources, txid: string, daa: number): Promise<FoundPayment | undefined> {
  const { block: before } = await chain.treeBelow(daa);
  const { blocks, tip } = readPage(await chain.page(before));
  for (const block of blocks()) {
    const payment = block.payments.find((one) => toHex(paymentId(one)) === txid);
    if (payment) return { payment, confirmations: tip - block.daa + 1 };
  }
  return undefined;
}
