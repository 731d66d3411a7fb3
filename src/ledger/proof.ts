// What stands in for a zero-knowledge proof: amounts and spent notes, sealed for the network's verifier, which checks
// them and forgets them. A real proof would replace `prove` and `verify`.
import sodium from 'libsodium-wrappers';
import { type Bytes, concat, equal, fromHex, Reader, toHex, u64 } from './bytes';
import { feeForInputs } from './fees';
import { tagOf } from './keys';
import { commit, commitmentOf, exchange, holderOf, nullifierOf, outputKeys } from './notes';
import { type Draft, type Payment, readDraft, readPayment, spendHash } from './payment';

/** The bundle that a node takes. `networkKey`: the verifier's public key. */
export function prove(draft: Draft, owner: Bytes, signature: string, networkKey: Bytes): Bytes {
  const { payment, secret, payees, notes } = readDraft(draft);
  const outputs = payees.flatMap(({ box, tag, amount }, index) => {
    const { blind } = outputKeys(exchange(secret, box), payment.ephemeral, index);
    return [u64(amount), holderOf(blind, tag)];
  });
  const spent = notes.flatMap(({ value, blind }) => [u64(value), blind]);
  const witness = concat(owner, fromHex(signature, 64), ...spent, ...outputs);
  return concat(payment.bytes, sodium.crypto_box_seal(witness, sodium.crypto_sign_ed25519_pk_to_curve25519(networkKey)));
}

/** What `prove` seals for, of the verifier's secret. */
export function verifierKey(networkSecret: Bytes): Bytes {
  return sodium.crypto_sign_seed_keypair(networkSecret).publicKey;
}

/** Gives the payment and the commitments of the notes it spends, or fails. */
export function verify(bundle: Bytes, networkSecret: Bytes): { payment: Payment; spent: string[] } {
  try {
    return check(bundle, networkSecret);
  } catch (error) {
    if (error instanceof LowFeeError) throw error;
    throw new Error(`rejected transaction: ${error instanceof Error ? error.message : 'damaged'}`, { cause: error });
  }
}

class LowFeeError extends Error {}

function check(bundle: Bytes, networkSecret: Bytes): { payment: Payment; spent: string[] } {
  const outer = new Reader(bundle);
  const payment = readPayment(outer);
  const { publicKey, privateKey } = sodium.crypto_sign_seed_keypair(networkSecret);
  const witness = new Reader(
    sodium.crypto_box_seal_open(
      bundle.subarray(outer.at),
      sodium.crypto_sign_ed25519_pk_to_curve25519(publicKey),
      sodium.crypto_sign_ed25519_sk_to_curve25519(privateKey),
    ),
  );
  const owner = witness.take(32);
  const signature = witness.take(64);

  let balance = 0n;
  const commitments = payment.nullifiers.map((nullifier) => {
    const note = { value: witness.u64(), blind: witness.take(24) };
    balance += note.value;
    const commitment = commitmentOf(note, tagOf(owner));
    if (!equal(nullifierOf(owner, commitment), nullifier)) throw new Error('another nullifier');
    return commitment;
  });
  for (const output of payment.outputs) {
    const value = witness.u64();
    balance -= value;
    if (!equal(commit(value, witness.take(32)), output.subarray(0, 32))) throw new Error('another commitment');
  }
  witness.end();
  const spent = commitments.map(toHex);
  if (new Set(spent).size < spent.length) throw new Error('a note spent twice');
  if (balance !== payment.fee) throw new Error('wrong sums');
  if (payment.fee < BigInt(feeForInputs(spent.length))) throw new LowFeeError('below the minimum network fee');
  if (!sodium.crypto_sign_verify_detached(signature, spendHash(payment, commitments), owner)) {
    throw new Error('wrong signature');
  }
  return { payment, spent };
}
