// A wallet for tests: it does over HTTP what the app does, and signs with the same signer.
import { randomUUID } from 'node:crypto';
import type { HistoryPage, PreparedBundle, SubmitResult, WalletStatus } from '../src/connection/serviceRecords';
import { AlreadySentError, invalidResponse, RefusedError, WalletdError } from '../src/connection/walletdErrors';
import * as signer from '../src/custody/signerModule';
import { FEE_CAP_SOMPI } from '../src/ledger/fees';
import type { PaymentService } from '../src/wallet/pipeline';

export interface TestPayment {
  memo?: string;
  partial?: boolean;
  request?: string;
}

export class TestWallet {
  readonly #service: string;
  readonly token = randomUUID();
  readonly phrase: string;
  readonly address: string;
  readonly fvk: string;

  /** `service`: URL of the wallet service. Without a phrase it is a new wallet. */
  constructor(service: string, phrase = signer.new_mnemonic()) {
    this.#service = service;
    this.phrase = phrase;
    this.address = signer.address_from_seed(phrase, 'mainnet');
    this.fvk = signer.fvk_hex(phrase);
  }

  #fetch(route: string, body?: object): Promise<Response> {
    const [method, path] = route.split(' ') as [string, string];
    return fetch(this.#service + path, {
      method,
      headers: { 'X-Wallet-Token': this.token, 'Content-Type': 'application/json' },
      ...(body && { body: JSON.stringify(body) }),
    });
  }

  /** Fails with what the service says, and hands on what it says beside it. */
  async ask<Answer>(route: string, body?: object): Promise<Answer> {
    const response = await this.#fetch(route, body);
    const answer = await response.json();
    if (!response.ok) throw Object.assign(new Error(answer.error), answer);
    return answer;
  }

  watch = (birthday = 0) => this.ask<{ address: string }>('POST /api/wallet/watch', { fvk_hex: this.fvk, birthday });
  status = () => this.ask<WalletStatus>('GET /api/status');
  history = () => this.ask<HistoryPage>('GET /api/wallet/history');

  async until(holds: (status: WalletStatus) => boolean): Promise<WalletStatus> {
    for (let tries = 0; ; tries += 1) {
      const status = await this.status();
      if (holds(status)) return status;
      if (tries > 1_500) throw new Error(`The wallet stays at ${JSON.stringify(status)}.`);
      await new Promise((wake) => setTimeout(wake, 20));
    }
  }

  /** Watches the wallet and waits until its welcome coins can be spent. */
  async open(birthday = 0): Promise<this> {
    await this.watch(birthday);
    await this.until(({ synced, spendable_sompi }) => synced === true && Number(spendable_sompi) > 0);
    return this;
  }

  prepare(to: string, sompi: bigint, { memo = '', partial = false, request = randomUUID() }: TestPayment = {}) {
    return this.ask<PreparedBundle>('POST /api/wallet/prepare', {
      fvk_hex: this.fvk,
      to,
      amount_sompi: String(sompi),
      memo,
      allow_partial: partial,
      request_id: request,
    });
  }

  sign(prepared: PreparedBundle, to: string, memo = ''): object {
    const { amount_sompi_exact, bundle_hex, disclosure, spend_auth } = prepared;
    const amount = BigInt(amount_sompi_exact!);
    const [disclosed, spent] = [JSON.stringify(disclosure), JSON.stringify(spend_auth)];
    return JSON.parse(
      signer.verify_and_sign_payment(this.phrase, 'mainnet', to, amount, BigInt(FEE_CAP_SOMPI), bundle_hex, disclosed, spent, memo),
    );
  }

  submit = (session: string, sigs: object) => this.ask<SubmitResult>('POST /api/wallet/submit', { session, sigs });

  /** The wallet service as the app's transport shows it: errors say what is known. `change` is how it lies. */
  service(change: (prepared: PreparedBundle) => PreparedBundle = (prepared) => prepared): PaymentService {
    const ask = async <Answer>(route: string, body?: object): Promise<Answer> => {
      const response = await this.#fetch(route, body);
      const { status } = response;
      const answer = await response.json().catch(() => Promise.reject(invalidResponse(status)));
      if (response.ok) return answer;
      const { error, already_sent: sent, outcome_unknown: unknown } = answer;
      if (sent) throw new AlreadySentError(error, status, sent);
      throw new (unknown ? WalletdError : RefusedError)(error, { httpStatus: status });
    };
    return {
      status: () => ask('GET /api/status'),
      history: () => this.history(),
      prepare: async ({ fvkHex, to, amountSompi, feeSompi, memo, multi, requestId, oneOf }) => {
        const asked = { to, amount_sompi: String(amountSompi), fee: feeSompi, memo, allow_partial: multi, request_id: requestId, one_of: oneOf };
        return change(await ask('POST /api/wallet/prepare', { fvk_hex: fvkHex, ...asked }));
      },
      submit: (session, sigs) => ask('POST /api/wallet/submit', { session, sigs }),
    };
  }

  async pay(to: string, sompi: bigint, payment: TestPayment = {}): Promise<SubmitResult> {
    const prepared = await this.prepare(to, sompi, payment);
    return this.submit(prepared.session, this.sign(prepared, to, payment.memo));
  }
}
