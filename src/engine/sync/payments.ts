// Payments of the wallet in this browser: the engine drafts them, the page checks and signs, and here they are proved and
// handed to the network. No spending key ever comes here.
import type { PreparedBundle, SubmitResult } from '../../connection/serviceRecords';
import { TimeLimit } from '../../connection/timeLimit';
import { type Bytes, fromHex, Reader, toHex } from '../../ledger/bytes';
import { readViewKey } from '../../ledger/keys';
import { paymentId, readPayment } from '../../ledger/payment';
import { prove } from '../../ledger/proof';
import { clock } from '../../platform/clock';
import { randomHex } from '../../platform/random';
import { bundleOf, resultOf } from '../preparedRecords';
import type { DraftedPayment, Engine } from '../scanEngine';
import type { PaymentOrder } from '../workerMessages';
import { readBody, releaseBody } from './bodies';

const PREPARED_LIVES_MS = 600_000;
const SUBMIT_MS = 60_000;
const MOST_ANSWER_BYTES = 100_000;

interface Prepared {
  draft: DraftedPayment;
  until: number;
}

export interface PaymentContext {
  fvkHex: string;
  /** Of the network, in hexadecimal. */
  networkKey: string;
  gateway: string;
  /** Takes in the newest blocks and waiting payments first. */
  newestEngine: () => Promise<Engine>;
  /** Whatever engine there is when the payment was accepted. */
  markSent: (mark: (engine: Engine) => void) => Promise<void>;
}

/** The payment may have gone out, or not. */
export class OutcomeUnknownError extends Error {
  override readonly name = 'OutcomeUnknownError';
}

export class Payments {
  readonly #context: PaymentContext;
  readonly #prepared = new Map<string, Prepared>();

  constructor(context: PaymentContext) {
    this.#context = context;
  }

  async prepare({ payees, recoverable, partial = false, oneOf }: PaymentOrder): Promise<PreparedBundle> {
    const engine = await this.#context.newestEngine();
    const options = JSON.stringify({ recoverable, partial, ...(oneOf && { one_of: oneOf }) });
    const draft = JSON.parse(engine.draft_payment(JSON.stringify(payees), options)) as DraftedPayment;
    const now = clock.now();
    for (const [session, { until }] of this.#prepared) if (until < now) this.#prepared.delete(session);
    const session = randomHex(16);
    this.#prepared.set(session, { draft, until: now + PREPARED_LIVES_MS });
    return bundleOf(session, draft);
  }

  /** Asked again for the same payment, it sends the same bytes: the network takes them once. */
  async submit(session: string, signature: string): Promise<SubmitResult> {
    const prepared = this.#prepared.get(session);
    if (!prepared) throw new Error('This prepared payment is no longer known here. Prepare it again.');
    const { fvkHex, networkKey, gateway, markSent } = this.#context;
    const { draft } = prepared;
    const bundle = prove(draft, readViewKey(fvkHex).owner, signature, fromHex(networkKey, 32));
    const txid = toHex(paymentId(readPayment(new Reader(bundle))));
    await post(gateway, bundle, txid);
    // Only a success holds the notes: after anything else, the next attempt must be able to spend the same ones.
    await markSent((engine) => engine.mark_sent(JSON.stringify(draft.positions), txid, BigInt(draft.outflow)));
    return resultOf(txid, draft);
  }
}

/** Only a clear answer says what became of a payment. */
async function post(gateway: string, bundle: Bytes, txid: string): Promise<void> {
  const limit = new TimeLimit(SUBMIT_MS);
  let [status, text] = [0, ''];
  try {
    const response = await fetch(`${gateway}/submit`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/octet-stream' },
      body: bundle as BodyInit,
      credentials: 'omit',
      signal: limit.signal,
    });
    const answer = await readBody(response, MOST_ANSWER_BYTES, () => {});
    text = new TextDecoder().decode(answer).trim();
    releaseBody(answer);
    status = response.status;
  } catch (cause) {
    limit.expire(); // ends what still comes
    throw new OutcomeUnknownError(UNKNOWN, { cause });
  } finally {
    limit.stop();
  }
  // Whatever stands between here and the gateway may fail, or answer in its place, after the payment has passed it.
  const isPlain = !text.startsWith('<');
  if (status >= 400 && status < 500 && isPlain) {
    throw new Error(text || `The network refused the payment (${status}). Nothing was sent.`);
  }
  if (status >= 300 || !text.includes(txid)) throw new OutcomeUnknownError(UNKNOWN);
}

const UNKNOWN = 'The connection dropped while this payment was being sent, so it is not known whether it went out.';
