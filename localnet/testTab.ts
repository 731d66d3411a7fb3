// A browser tab for tests: it does with its sync worker what the page does, without a browser. Tabs share their storage.
import 'fake-indexeddb/auto';
import type { HistoryPage, PreparedBundle, SubmitResult } from '../src/connection/serviceRecords';
import * as signer from '../src/custody/signerModule';
import { checkpointId } from '../src/engine/sync/checkpoints';
import { WalletScan } from '../src/engine/sync/walletScan';
import type { FromWorker, PaymentOrder, Reply, Requests, StartMessage, SyncStatus } from '../src/engine/workerMessages';
import { toHex } from '../src/ledger/bytes';
import { FEE_CAP_SOMPI } from '../src/ledger/fees';
import { verifierKey } from '../src/ledger/proof';
import { TEST_SECRET } from './testNetwork';

export interface TabOptions extends Partial<Pick<StartMessage, 'birthday' | 'files' | 'receipt'>> {
  phrase?: string;
}

/** A payment that may have gone out. */
export class UnknownEnd extends Error {}

export class TestTab {
  readonly phrase: string;
  readonly address: string;
  readonly said: FromWorker[] = [];
  readonly #end = new AbortController();
  readonly #scan: WalletScan;
  readonly #replies = new Map<number, (reply: Reply) => void>();

  /** `origin`: that of the local network. */
  constructor(origin: string, { phrase = signer.new_mnemonic(), birthday = 0, files, receipt }: TabOptions = {}) {
    this.phrase = phrase;
    this.address = signer.address_from_seed(phrase, 'mainnet');
    const fvkHex = signer.fvk_hex(phrase);
    const start: StartMessage = {
      type: 'start',
      id: checkpointId(fvkHex),
      fvkHex,
      birthday,
      files: files ?? [`${origin}/shielded-chain`],
      gateway: `${origin}/chain-gateway`,
      networkKey: toHex(verifierKey(TEST_SECRET)),
      ...(receipt && { receipt }),
    };
    const post = (message: FromWorker) => {
      this.said.push(message);
      if (message.type === 'reply') this.#replies.get(message.id)?.(message);
    };
    this.#scan = new WalletScan(start, { post, signal: this.#end.signal, pauseMs: 50 });
    void this.#scan.run();
  }

  close(): void {
    this.#end.abort();
  }

  get status(): SyncStatus | undefined {
    return this.said.findLast((one) => one.type === 'status')?.status;
  }

  async until(holds: (status: SyncStatus) => unknown): Promise<SyncStatus> {
    for (let tries = 0; ; tries += 1) {
      const { status } = this;
      if (status && holds(status)) return status;
      if (tries > 3_000) throw new Error(`The tab stays at ${JSON.stringify(status)}.`);
      await new Promise((wake) => setTimeout(wake, 10));
    }
  }

  ready = () => this.until(({ phase, spendReady, spendableSompi }) => phase === 'synced' && spendReady && spendableSompi !== '0');

  async #ask<Name extends keyof Requests>(type: Name, asked: Requests[Name]['asked']): Promise<Requests[Name]['answer']> {
    const id = this.#replies.size + 1;
    const reply = new Promise<Reply>((hear) => this.#replies.set(id, hear));
    void this.#scan.answer({ type, id, ...asked } as never);
    const said = await reply;
    if ('answer' in said) return said.answer;
    throw said.unknown ? new UnknownEnd(said.error) : new Error(said.error);
  }

  history = (newest = false): Promise<HistoryPage> => this.#ask('history', { limit: 100, offset: 0, newest });
  prepare = (order: PaymentOrder): Promise<PreparedBundle> => this.#ask('prepare', { order });

  /** Checks and signs as the page does. */
  submit(prepared: PreparedBundle, to: string, memo = ''): Promise<SubmitResult> {
    const { amount_sompi_exact: amount, bundle_hex, disclosure, spend_auth, session } = prepared;
    const [disclosed, spent] = [JSON.stringify(disclosure), JSON.stringify(spend_auth)];
    const signed = signer.verify_and_sign_payment(
      this.phrase, 'mainnet', to, BigInt(amount!), BigInt(FEE_CAP_SOMPI), bundle_hex, disclosed, spent, memo,
    );
    return this.#ask('submit', { session, signature: JSON.parse(signed).signature });
  }

  async pay(to: string, sompi: bigint, memo = ''): Promise<SubmitResult> {
    const order = { payees: [{ to, amount_sompi: String(sompi), memo }], recoverable: true };
    return this.submit(await this.prepare(order), to, memo);
  }
}
