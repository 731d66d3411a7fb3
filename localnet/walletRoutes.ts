// The wallet service over HTTP. A wallet is named by its token, in the header "X-Wallet-Token".
import { checkProof } from '../src/engine/paymentProofs';
import { type Call, countOf, isForeign, objectOf, orRefuse, Refusal, type Routes, textOf } from './http';
import type { Node } from './node';
import type { WalletService } from './walletService';

const LONGEST_REQUEST_ID = 200;

export function walletRoutes(service: WalletService, node: Node): Routes {
  return {
    'GET /health': () => ({ ok: true }),
    'GET /api/status': (call) => service.status(tokenOf(call)),

    'POST /api/wallet/watch': (call) => {
      const body = objectOf(call);
      const wallet = { fvk: textOf(body, 'fvk_hex'), birthday: countOf(body, 'birthday', 0), foreign: isForeign(call) };
      return orRefuse(400, () => service.watch(tokenOf(call), wallet));
    },

    'POST /api/wallet/prepare': (call) => {
      const body = objectOf(call);
      const amount = textOf(body, 'amount_sompi');
      if (!/^0*[1-9]\d{0,18}$/.test(amount)) throw new Refusal(400, '"amount_sompi" must be a whole number above 0.');
      const request = body.request_id === undefined ? undefined : textOf(body, 'request_id');
      if (request && request.length > LONGEST_REQUEST_ID) throw new Refusal(400, '"request_id" is too long.'); // it is kept
      const order = {
        fvk: textOf(body, 'fvk_hex'),
        to: textOf(body, 'to'),
        amount,
        fee: countOf(body, 'fee', 0),
        memo: body.memo === undefined ? '' : textOf(body, 'memo'),
        partial: body.allow_partial === true,
        request,
        oneOf: Array.isArray(body.one_of) ? body.one_of.map(String) : [],
      };
      return orRefuse(409, () => service.prepare(tokenOf(call), order));
    },

    'POST /api/wallet/submit': (call) => {
      const body = objectOf(call);
      const sigs = body.sigs as Record<string, unknown> | null | undefined;
      const [session, signature] = [textOf(body, 'session'), textOf(sigs ?? {}, 'signature')];
      return orRefuse(409, () => service.submit(tokenOf(call), session, signature));
    },

    'GET /api/wallet/history': (call) => {
      const asked = Object.fromEntries([...call.query].map(([name, value]) => [name, Number(value)]));
      const limit = countOf(asked, 'limit', Number.MAX_SAFE_INTEGER);
      return service.history(tokenOf(call), limit, countOf(asked, 'offset', 0));
    },

    'POST /api/wallet/settings': (call) => service.setPrivateSends(tokenOf(call), objectOf(call).private_sends === true),

    'POST /api/wallet/rescan': (call) => {
      service.rescan(tokenOf(call), countOf(objectOf(call), 'birthday', 0));
      return {};
    },

    // Nothing to do for either: payments need no preparation here, and the chain is on disk.
    'POST /api/wallet/warm': () => ({}),
    'POST /api/checkpoint': () => ({}),

    'GET /api/wallet/proof': (call) => ({ proofs: service.proofs(tokenOf(call), call.query.get('txid') ?? '') }),
    'POST /api/proof/verify': (call) => {
      const proof = objectOf(call);
      const txid = String(proof.txid);
      const [payment, place] = [node.payment(txid), node.placeOf(txid)];
      return checkProof(proof, payment && { payment, confirmations: place ? node.tip - place.daa + 1 : 0 });
    },

    'GET /api/wallet/scan-receipt': (call) => service.receipt(tokenOf(call)),
    'POST /api/wallet/scan-receipt': async (call) => {
      const receipt = textOf(objectOf(call), 'receipt');
      await orRefuse(409, () => service.adopt(tokenOf(call), receipt));
      return { adopted: true };
    },
  };
}

function tokenOf({ headers }: Call): string {
  const token = headers['x-wallet-token'];
  if (typeof token !== 'string' || !/^[\w-]{1,128}$/.test(token)) throw new Refusal(400, 'This request names no wallet.');
  return token;
}
