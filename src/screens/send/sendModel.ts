// What the send form makes of the typed texts and of the wallet's status. Amounts in sompi.
import type { WalletStatus } from '../../connection/serviceRecords';
import '../../i18n/en/app-send';
import type { MessageKey, MessageValues } from '../../i18n/translate';
import { normalizeAmountInput, sompiText, toSompi, typedSompi } from '../../ledger/amounts';
import { feeForInputs, MAX_INPUTS_PER_TX, MIN_FEE_SOMPI } from '../../ledger/fees';
import { isVeshAddress, MEMO_MAX_BYTES, parsePaymentUri, truncateUtf8 } from '../../stores/paymentText';
import type { SendDraft } from '../../stores/sendDraft';
import { sendKeyOf, type WantedPayment } from '../../stores/unknownSubmits';
import type { FeeLimit } from '../../wallet/pipeline';
import { canSpendNow } from '../../wallet/presentStatus';
import { maturingCoins, spendableCoins } from '../../wallet/statusAmounts';

/** Texts, as typed. */
export interface SendForm extends SendDraft {
  /** Empty: the network fee is found by itself. */
  fee: string;
  /** What the payment link calls its address. */
  payeeName?: string | undefined;
}

export const EMPTY_FORM: SendForm = { to: '', amount: '', memo: '', fee: '' };

/** The service raises a fee that is too low: what is paid is certain only when both ends are the same. */
export interface FeeRange {
  from: bigint;
  upTo: bigint;
  /** What is signed at most. */
  limit: FeeLimit;
}

export interface SendView {
  hasAddress: boolean;
  isOwnAddress: boolean;
  amount: bigint;
  budget: bigint;
  maturing: bigint;
  fee: FeeRange;
  /** It is taken to need more than one transaction. */
  inParts: boolean;
  /** Everything that can be spent, less the highest fee. */
  most: bigint;
  isOverBudget: boolean;
  /** Why this wallet cannot pay yet. */
  notReady: Message | undefined;
  /** What the user has just reviewed is what will be paid, whatever happens to the form. */
  order: WantedPayment | undefined;
  /** Only the wallet is not ready. */
  isWaiting: boolean;
}

export interface Message {
  of: MessageKey;
  values?: MessageValues;
}

interface SendFacts {
  /** The address has a wrong checksum. */
  isMistyped?: boolean;
  /** The payment, by its key, that is known not to fit into one transaction. */
  tooLarge?: string;
}

/** `outflowTv`: whole coins that are on their way out. */
export function sendView(
  form: SendForm,
  status: WalletStatus | undefined,
  outflowTv: number,
  { isMistyped = false, tooLarge }: SendFacts = {},
): SendView {
  const [to, amount, customFee] = [form.to.trim(), typedSompi(form.amount), typedSompi(form.fee)];
  const budget = toSompi(spendableCoins(status)) - toSompi(outflowTv);
  const feeSompi = customFee > 0n ? Number(customFee) : undefined;
  const notes = status?.note_count ?? 0;
  const wanted = { to, amountSompi: amount, feeSompi, memo: form.memo.trim() };
  const most = larger(budget - feeRange(feeSompi, notes, notes > MAX_INPUTS_PER_TX).upTo, 0n);
  // Only the wallet service knows what each note holds. One transaction can pay everything if all other notes are dust.
  const isEverything = notes > MAX_INPUTS_PER_TX && amount > 0n && amount === most;
  const inParts = isEverything || sendKeyOf(wanted) === tooLarge;
  const fee = feeRange(feeSompi, notes, inParts);
  const isOverBudget = amount > 0n && amount + fee.upTo > budget;
  const notReady = notReadyMessage(status);
  const hasAddress = isVeshAddress(to) && !isMistyped;
  const isComplete = hasAddress && amount > 0n && !isOverBudget;
  return {
    hasAddress,
    isOwnAddress: to !== '' && to.toLowerCase() === status?.address?.toLowerCase(),
    amount,
    budget: larger(budget, 0n),
    maturing: toSompi(maturingCoins(status)),
    fee,
    inParts,
    most,
    isOverBudget,
    notReady,
    order: isComplete && !notReady ? wanted : undefined,
    isWaiting: isComplete && notReady !== undefined && isMainnet(status),
  };
}

const larger = (one: bigint, other: bigint) => (one > other ? one : other);
const isMainnet = (status: WalletStatus | undefined) => (status?.network ?? 'mainnet') === 'mainnet';

/**
 * One transaction spends no more notes than it can hold; while nobody knows how many there are, that many. In parts, each
 * of them pays a fee, and all but the last are full.
 */
export function feeRange(customSompi = 0, notes = 0, inParts = false): FeeRange {
  const feeFor = (count: number) => BigInt(Math.max(customSompi, feeForInputs(Math.min(count, MAX_INPUTS_PER_TX))));
  const each = feeFor(notes || MAX_INPUTS_PER_TX);
  const full = inParts ? Math.max(1, Math.ceil(notes / MAX_INPUTS_PER_TX) - 1) : 0;
  const last = notes > full * MAX_INPUTS_PER_TX ? feeFor(notes - full * MAX_INPUTS_PER_TX) : each;
  const upTo = BigInt(full) * each + last;
  return {
    from: BigInt((inParts ? 2 : 1) * Math.max(customSompi, MIN_FEE_SOMPI)),
    upTo,
    limit: { each, inAll: upTo },
  };
}

function notReadyMessage(status: WalletStatus | undefined): Message | undefined {
  const { address, network, synced = false, spend_ready: spendReady, warming } = status ?? {};
  if (canSpendNow({ online: Boolean(address), network, synced, spendReady })) return undefined;
  if (!isMainnet(status)) return { of: 'send.networkNotSignable', values: { network: network! } };
  return { of: synced && spendReady === false && !warming ? 'send.gettingReady' : 'send.catchingUp' };
}

/** `hide`: gives what stands in place of an amount that tells what the wallet holds. */
export function budgetMessage(view: SendView, hide: (amount: string) => string): Message | undefined {
  if (!view.isOverBudget) return undefined;
  const { amount, budget, maturing, fee } = view;
  const need = amount + fee.upTo;
  const spendable = hide(sompiText(budget));
  return amount > budget && need <= budget + maturing
    ? { of: 'send.maturingHint', values: { spendable, maturing: hide(sompiText(maturing)) } }
    : { of: 'send.notEnough', values: { spendable, need: sompiText(need), maxFee: sompiText(fee.upTo) } };
}

export function feeMessage({ amount, fee, isOverBudget }: SendView): Message | undefined {
  if (amount === 0n || isOverBudget) return undefined;
  const total = sompiText(amount + fee.upTo);
  const [min, max] = [sompiText(fee.from), sompiText(fee.upTo)];
  return min === max
    ? { of: 'send.feeSummaryExact', values: { fee: max, total } }
    : { of: 'send.feeSummary', values: { min, max, total } };
}

/** A link, a scanned code, or an address alone. It says the whole payment: what was typed before is gone. */
export function readPaymentText(text: string): Omit<SendForm, 'fee'> {
  const { address, amount = '', memo = '', label } = parsePaymentUri(text);
  return { to: address, amount: normalizeAmountInput(amount), memo: truncateUtf8(memo, MEMO_MAX_BYTES), payeeName: label };
}

/** The wallet service has what it needs to prove at once. */
export function isWarm(status: WalletStatus | undefined): boolean {
  return (status?.spend_ready ?? status?.synced ?? false) && !status?.warming;
}
