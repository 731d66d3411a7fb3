// How a request to the wallet service can fail. Every message is a text for the user; callers go by class and flags.
import '../i18n/en/start';
import { t } from '../i18n/translate';
import type { AlreadySent } from './serviceRecords';

/** Why it failed, where callers can do something about that. */
export type Reason = 'tooLarge' | 'lacksFunds' | 'merging' | 'preparing' | 'warming' | 'custodial';

/** The words of the wallet service, and of the wallet in this browser: nobody else tells failures apart by them. */
const REASONS: readonly [words: RegExp, reason: Reason][] = [
  [/needs more than.*input notes|send in smaller chunks/is, 'tooLarge'], // for the notes that one transaction spends
  [/insufficient matured funds|balance is below the minimum network fee/i, 'lacksFunds'], // or has but dust
  [/merging its own notes/i, 'merging'],
  [/still being prepared|still preparing other payments/i, 'preparing'],
  [/timed out|spend index/i, 'warming'],
  [/custodial/i, 'custodial'], // it does this only for wallets whose keys it holds
];

export const reasonIn = (text: string) => REASONS.find(([words]) => words.test(text))?.[1];

/** What is known about a failure. */
interface Known {
  /** The app has stopped waiting. */
  timedOut?: true;
  /** No answer came. */
  unreachable?: true;
  /** Of an answer that was refused. */
  httpStatus?: number;
  /** The answer is none that a wallet service would give, or broke off. */
  notWalletd?: true;
}

export class WalletdError extends Error implements Known {
  override readonly name: string = 'WalletdError';
  declare readonly timedOut?: true;
  declare readonly unreachable?: true;
  declare readonly httpStatus?: number;
  declare readonly notWalletd?: true;
  readonly reason = reasonIn(this.message);

  constructor(message: string, known: Known, cause?: unknown) {
    super(message, { cause });
    Object.assign(this, known);
  }
}

/** It has answered, and refuses. After any other failure nobody knows whether it has done what it was asked to. */
export class RefusedError extends WalletdError {
  override readonly name: string = 'RefusedError';
}

/** The payment was sent before, under the same request id. */
export class AlreadySentError extends RefusedError {
  override readonly name = 'AlreadySentError';
  readonly sent: AlreadySent;

  constructor(message: string, httpStatus: number, sent: AlreadySent) {
    super(message, { httpStatus });
    this.sent = sent;
  }
}

/** The service is there, but refuses the wallet's token or the credential. */
export class WalletdUnauthorizedError extends RefusedError {
  override readonly name = 'WalletdUnauthorizedError';
  readonly url: string;
  /** What the service says about it. */
  readonly detail: string | undefined;

  constructor(url: string, message = t('api.unauthorized'), detail?: string) {
    super(message, {});
    this.url = url;
    this.detail = detail;
  }
}

/** The service names an address that is none of this wallet's: whoever is given it would pay a stranger. */
export class ForeignAddressError extends Error {
  override readonly name = 'ForeignAddressError';

  constructor() {
    super(t('serviceTrust.foreignAddress'));
  }
}

export function invalidResponse(httpStatus: number): WalletdError {
  // Some server in between that sends elsewhere, or finds nothing: it has not passed the request on.
  const Failure = httpStatus >= 300 && httpStatus < 500 ? RefusedError : WalletdError;
  return new Failure(t('api.invalidResponse', { status: httpStatus }), { httpStatus, notWalletd: true });
}

export const reasonOf = (error: unknown) => (error instanceof WalletdError ? error.reason : undefined);

export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));
