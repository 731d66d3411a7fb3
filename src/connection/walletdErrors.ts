// How a request to the wallet service can fail. Every message is a text for the user; callers go by class and flags.
import '../i18n/en/additions';
import '../i18n/en/modules';
import { t } from '../i18n/translate';

/** What is known about a failure. Whether a payment may have gone out is decided by this. */
interface Known {
  /** The app has stopped waiting. */
  timedOut?: true;
  /** No answer came. */
  unreachable?: true;
  /** Of an answer that was refused. */
  httpStatus?: number;
  /** The answer is none that a wallet service would give, or broke off. */
  notWalletd?: true;
  /** The earlier payment that stands in the way of this one, as the service describes it. */
  alreadySent?: unknown;
  /** The service itself can't tell whether the payment went out. */
  outcomeUnknown?: boolean;
}

export class WalletdError extends Error implements Known {
  override readonly name = 'WalletdError';
  declare readonly timedOut?: true;
  declare readonly unreachable?: true;
  declare readonly httpStatus?: number;
  declare readonly notWalletd?: true;
  declare readonly alreadySent?: unknown;
  declare readonly outcomeUnknown?: boolean;

  constructor(message: string, known: Known, cause?: unknown) {
    super(message, { cause });
    Object.assign(this, known);
  }
}

/** The service is there, but refuses the wallet's token or the credential. */
export class WalletdUnauthorizedError extends Error {
  override readonly name = 'WalletdUnauthorizedError';
  readonly url: string;
  /** What the service says about it. */
  readonly detail: string | undefined;

  constructor(url: string, message = t('api.unauthorized'), detail?: string) {
    super(message);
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
  return new WalletdError(t('api.invalidResponse', { status: httpStatus }), { httpStatus, notWalletd: true });
}

export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));
