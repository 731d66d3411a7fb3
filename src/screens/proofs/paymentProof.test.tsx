// From the payer, who writes a proof, to whoever checks it.
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { testNetwork } from '../../../localnet/testNetwork';
import { TestWallet } from '../../../localnet/testWallet';
import { happen, renderPage } from '../../../tools/renderPage';
import type { HistoryRow, PaymentProof } from '../../connection/serviceRecords';
import { setWalletdBase } from '../../connection/walletdBase';
import { setActiveWalletToken } from '../../connection/walletTokens';
import { PaymentProofDialog } from './PaymentProofDialog';
import { VerifyPaymentProof } from './VerifyPaymentProof';

/**
 * One network serves all the tests below, and so does the single payment made in beforeAll.
 */
const network = await testNetwork();
const { control } = network;
let ann: TestWallet;
let row: HistoryRow;
let saved: File | undefined;

beforeAll(async () => {
  ann = await new TestWallet(`${network.browser}/daemon`).open();
  // 250,000,000 units are the 2.5 VESH that the tests expect to read on the page.
  const { txid } = await ann.pay(network.shop, 250_000_000n, { memo: 'Invoice 1042' });
  // These blocks account for the 1000 confirmations expected further down.
  await control('blocks', { count: 1_000 });
  // The callback gives undefined until the payment turns up in the history, and waitUntil goes on
  // polling until it gets a row.
  row = await vi.waitUntil(async () => (await ann.history()).rows.find((one) => one.txid === txid));
});
beforeEach(async () => {
  await control('clear', {});
  setWalletdBase(`${network.browser}/daemon`);
  // Requests from the page now go out with the payer's token; the first test changes it halfway,
  // so it is set again each time.
  setActiveWalletToken(ann.token);
  // The comma expression keeps the exported file for the test to read and still returns a string
  // as its URL.
  URL.createObjectURL = (file: File) => ((saved = file), 'blob:');
  URL.revokeObjectURL = () => {};
  // Only links are muted, so that saving starts no download. Buttons keep their own click, which
  // press depends on.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
});

const press = (name: string) =>
  happen(() => [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name)!.click());
/** The page's text once the work is done. */
async function settled(): Promise<string> {
  // Waits at least once, as a press may not have marked the page as busy yet.
  do await happen(() => new Promise((wake) => setTimeout(wake, 5)));
  while (document.querySelector('[aria-busy]'));
  return document.body.textContent ?? '';
}
const written = () => document.querySelector('textarea')!.value;

async function verify(text: string): Promise<void> {
  // Takes the first textarea of the document, as written does, so the order of rendered pages
  // matters.
  const field = document.querySelector('textarea')!;
  await happen(() => {
    Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')!.set!.call(field, text);
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });
  await press('Verify');
}

// Plays both roles: the payer creates, copies out and saves a proof with and without its memo, and
// then a wallet with another token checks both texts and several altered ones.
test('what a payer writes, keeping the note or not, is valid for others until somebody changes it', async () => {
  await renderPage(<PaymentProofDialog row={row} onClose={() => {}} />);
  await press('Create proof');
  expect(await settled()).toContain('Paid2.5 VESH');
  const silent = written();
  // The memo is left out until the payer asks for it.
  expect(JSON.parse(silent)).not.toHaveProperty('memo');
  await happen(() => document.querySelector('input')!.click());
  const whole = written();
  await press('Save as file');
  expect(await settled()).toContain('saved to your downloads');
  expect(saved).toMatchObject({ name: `vesh-payment-proof-${row.txid.slice(0, 8)}.json`, type: 'application/json' });
  // The file must hold exactly what the field showed when it was saved, memo included.
  expect(await saved!.text()).toBe(whole);
  await happen(() => document.querySelector('input')!.click());
  expect(written()).toBe(silent);

  // From here on the requests no longer carry the payer's token, so the proof has to hold for a
  // stranger.
  setActiveWalletToken(new TestWallet('').token);
  const { host } = await renderPage(<VerifyPaymentProof />);
  document.body.prepend(host); // before the payer's text
  await verify(whole);
  expect(await settled()).toContain(`Valid: 2.5 VESH was paid to ${network.shop}.1000 confirmations · “Invoice 1042”`);
  await verify(silent);
  expect(await settled()).toContain('1000 confirmations');
  // The opening quotation mark appears only around a memo, so its absence shows that none was
  // displayed.
  expect(document.body.textContent).not.toContain('“');
  // Raises the amount from 2.5 to 25 and leaves the rest as it was, which the service must notice.
  await verify(whole.replace('2.5', '25'));
  expect(await settled()).toContain('Not valid.This proof is damaged.');
  await verify('{}');
  expect(await settled()).toContain('Not valid.No such payment');
  // This text is not JSON and is turned down on the page, unlike '{}' above, which the service
  // judges.
  await verify('Invoice 1042');
  expect(await settled()).toContain('That is not a payment proof.');
});

test('a proof stays open when the service gives no reason against it', async () => {
  const { proofs } = await ann.ask<{ proofs: PaymentProof[] }>(`GET /api/wallet/proof?txid=${row.txid}`);
  await renderPage(<VerifyPaymentProof />);
  // An answer that is not valid but names no reason must read as unchecked, not as a refusal.
  await control('trouble', { route: '/proof/verify', body: { valid: false } });
  await verify(JSON.stringify(proofs[0]));
  expect(await settled()).toContain('This proof could not be checked.');
});

test('of a payment to several people, the proof is that of the row', async () => {
  const { txid, recipient } = row;
  // The first proof has the right amount but another payee, the second the right payee but another
  // amount. Only the third fits both, so choosing by one of them alone would fail. The values also
  // mix text and number.
  const proofs = [
    { txid, recipient: ann.address, value: '250000000' },
    { txid, recipient, value: 1 },
    { txid, recipient, value: '250000000' },
  ];
  await control('trouble', { route: '/wallet/proof', body: { proofs } });
  await renderPage(<PaymentProofDialog row={row} onClose={() => {}} />);
  await press('Create proof');
  expect(await settled()).toContain(`Paid2.5 VESHTo${network.shop}`);
});

test('a payment without recoverable details cannot be proven', async () => {
  // With an empty list there is no proof to fall back on, so creating one ends in the error
  // message.
  await control('trouble', { route: '/wallet/proof', body: { proofs: [] } });
  await renderPage(<PaymentProofDialog row={row} onClose={() => {}} />);
  await press('Create proof');
  expect(await settled()).toContain('This payment cannot be proven');
});
