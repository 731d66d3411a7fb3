// Payment proofs: what a payer can show of its own payment, and how anybody checks it.
import type { PaymentProof, ProofVerdict } from '../connection/serviceRecords';
import { toCoins } from '../ledger/amounts';
import { type Bytes, equal, fromHex, toHex } from '../ledger/bytes';
import { addressOf, type Destination, readAddress, type ViewKey } from '../ledger/keys';
import { commitmentOf, type Note, openCopy, openMemo, openOutput, outputKeys } from '../ledger/notes';
import type { Payment } from '../ledger/payment';

/** A proof that keeps the memo also proves it: the shared secret behind the text opens the memo on the chain. */
const MEMO = /^(.*) #([0-9a-f]{64})$/s;

const DAMAGED = 'This proof is damaged.';

/** One for each payee, when the wallet kept a copy; none for others' payments. */
export function proofsOf(view: ViewKey, txid: string, payment: Payment): PaymentProof[] {
  return payment.outputs.slice(0, -1).flatMap((output, index) => {
    const copy = openCopy(view, output);
    const keys = copy && outputKeys(copy.shared, payment.ephemeral, index);
    const note = keys && openOutput(output, keys, copy.to.tag);
    if (!note || equal(copy.to.tag, view.self.tag)) return [];
    const memo = openMemo(output, keys);
    const proof = proofOf(txid, payment, index, copy.to, note);
    return memo ? { ...proof, memo: `${memo} #${toHex(copy.shared)}` } : proof;
  });
}

function proofOf(txid: string, { network }: Payment, output: number, to: Destination, { value, blind }: Note) {
  return {
    txid,
    output,
    recipientAddress: addressOf(to, network),
    amountVesh: toCoins(value),
    value: String(value),
    blind: toHex(blind),
  };
}

export interface FoundPayment {
  payment: Payment;
  confirmations: number;
}

/** `found`: the payment that the proof names, if there is one. */
export function checkProof(proof: Record<string, unknown>, found: FoundPayment | undefined): ProofVerdict {
  const text = (name: string) => (typeof proof[name] === 'string' ? proof[name] : '');
  if (!found) return refused('No such payment is on the chain.');
  const { payment, confirmations } = found;
  const index = Number(proof.output);
  const output = payment.outputs[index];
  try {
    const to = readAddress(text('recipientAddress'));
    const note = { value: BigInt(text('value')), blind: fromHex(text('blind'), 24) };
    if (!output || !equal(commitmentOf(note, to.tag), output.subarray(0, 32))) {
      return refused('The payment on the chain pays another address or amount.');
    }
    const { memo: shownMemo, ...shown } = proof;
    const proven = proofOf(text('txid'), payment, index, to, note);
    // People read the pasted text too: nothing may stand in it that the chain does not bear out.
    if (!isSame(shown, proven)) return refused(DAMAGED);
    const memo = shownMemo === undefined ? undefined : provedMemo(text('memo'), payment, index, note.blind);
    return {
      valid: true,
      amountVesh: proven.amountVesh,
      recipient: proven.recipientAddress,
      confirmations,
      ...(memo !== undefined && { memo }),
    };
  } catch (error) {
    return refused(error instanceof MemoError ? 'The payment on the chain carries another memo.' : DAMAGED);
  }
}

const isSame = (shown: Record<string, unknown>, proven: Record<string, unknown>) =>
  Object.keys(shown).length === Object.keys(proven).length && Object.entries(proven).every(([name, value]) => shown[name] === value);

class MemoError extends Error {}

function provedMemo(memo: string, payment: Payment, index: number, blind: Bytes): string {
  const [, text, shared = ''] = MEMO.exec(memo) ?? [];
  if (text === undefined) throw new MemoError();
  const keys = outputKeys(fromHex(shared, 32), payment.ephemeral, index);
  if (!equal(keys.blind, blind) || openMemo(payment.outputs[index]!, keys) !== text) throw new MemoError();
  return text;
}

const refused = (reason: string): ProofVerdict => ({ valid: false, reason });
