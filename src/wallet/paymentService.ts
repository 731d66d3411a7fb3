import { walletdApi } from '../connection/endpoints';
import { ensureWalletToken } from '../connection/walletTokens';
import type { PaymentService } from './pipeline';

/** Pays from one wallet, whichever is chosen while the payment runs. */
export function paymentService(walletToken = ensureWalletToken()): PaymentService {
  return {
    status: () => walletdApi.status(walletToken),
    prepare: (order) => walletdApi.prepare(order, walletToken),
    history: () => walletdApi.history(undefined, undefined, undefined, walletToken),
    submit: (session, signatures) => walletdApi.submit(session, signatures, walletToken),
  };
}
