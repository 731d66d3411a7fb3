// The payment form and its review, in one sheet.
import { type FormEvent, Suspense, useEffect, useId, useRef, useState } from 'react';
import { statusNetwork } from '../../connection/answerChecks';
import type { WalletStatus } from '../../connection/serviceRecords';
import { activeWalletToken } from '../../connection/walletTokens';
import '../../i18n/en/app-send';
import '../../i18n/en/app-shell';
import '../../i18n/en/modules';
import { useT } from '../../i18n/translate';
import { clock } from '../../platform/clock';
import { randomHex } from '../../platform/random';
import { engineBusy } from '../../stores/engineBusy';
import { loadSendDraft, saveSendDraft } from '../../stores/sendDraft';
import type { LocalTx } from '../../stores/sentLog';
import { ErrorText } from '../../ui/Field';
import { later } from '../../ui/later';
import { Sheet } from '../../ui/Sheet';
import { useToast } from '../../ui/Toasts';
import { balanceCoinsOrLastKnown } from '../../wallet/statusAmounts';
import { ConfirmKeys, PartsNote, PaymentFacts } from './ConfirmPayment';
import { setPaymentNews, usePaymentNews, useTellWhenGone } from './paymentNews';
import { SeedTextArea } from '../../ui/SeedTextArea';
import { SendFormFields, SendFormFoot, Spendable } from './SendForm';
import { draftOf, EMPTY_FORM, feeRange, formOfRest, isWarm, readPaymentText, type SendForm, sendView, sentRows } from './sendModel';
import { type Review, useSending } from './useSending';

const ConsolidateDialog = later(async () => (await import('./ConsolidateDialog')).ConsolidateDialog);

interface SendCardProps {
  status: WalletStatus | undefined;
  /** `payer`: token of the wallet that paid. `stay`: some of it is still to be sent. */
  onSent: (rows: LocalTx[], options: { payer: string; stay: boolean }) => void;
  /** Address or payment link to start from. Read when the form opens. */
  prefillTo?: string | undefined;
  onPrefillConsumed: () => void;
  /** Whole coins that are on their way out. */
  outflow: number;
  onClose: () => void;
}

export function SendCard({ status, onSent, prefillTo, onPrefillConsumed, outflow, onClose }: SendCardProps) {
  const t = useT();
  const toast = useToast();
  /** The form belongs to the wallet that it was opened for. */
  const [token] = useState(activeWalletToken);
  const [form, setForm] = useState(() => startOf(prefillTo, token));
  const [review, setReview] = useState<Review>();
  const [isMerging, setMerging] = useState(false);
  const sending = useSending(review);
  const { running, seed, setSeed, inParts, tryWhole, send } = sending;
  const error = usePaymentNews(token)?.failure || sending.error;
  const tellWhenGone = useTellWhenGone();
  const formId = useId();
  const view = sendView(form, status, outflow);
  const tellSent = useRef(onSent); // a payment outlives many redraws of the caller
  useEffect(() => {
    tellSent.current = onSent;
  });

  useEffect(() => {
    if (prefillTo !== undefined) onPrefillConsumed();
  }, [prefillTo, onPrefillConsumed]);

  useEffect(() => {
    if (!review && !engineBusy()) saveSendDraft(token, draftOf(form));
  }, [form, review, token]);

  function clearError(): void {
    sending.clearError();
    setPaymentNews(undefined);
  }
  function openReview(event: FormEvent): void {
    event.preventDefault();
    if (!view.order || !token || !status?.address) return;
    clearError();
    const payer = { token, address: status.address, network: statusNetwork(status) };
    setReview({ order: view.order, payer, at: clock.now() });
  }

  async function pay(reviewed: Review): Promise<void> {
    const preTv = balanceCoinsOrLastKnown(status);
    const outcome = await send(reviewed, {
      warm: isWarm(status),
      onProgress: (now) => tellWhenGone({ review: reviewed, running: now }),
    });
    if (!outcome) return;
    tellWhenGone(outcome.end === 'sent' ? undefined : { review: reviewed, failure: outcome.message });
    if (outcome.end === 'fragmented') return;
    setReview(undefined);
    if (outcome.end !== 'sent' && outcome.end !== 'partly') return;

    const { order, payer } = reviewed;
    const next = outcome.end === 'sent' ? EMPTY_FORM : formOfRest(order, outcome.rest);
    setForm(next);
    saveSendDraft(payer.token, draftOf(next)); // also when this screen is gone: it must not offer again what was paid
    if (outcome.end === 'sent' && outcome.parts.every(({ earlier }) => earlier)) {
      // It was lost on its way, and the service has found it again.
      toast.show('info', t('serverError.alreadySent', { txid: outcome.parts[0]!.txid.slice(0, 12) }));
    }
    const now = clock.now();
    const rows = sentRows(outcome.parts, { to: order.to, ts: now, preTv, payId: `pay_${now.toString(36)}_${randomHex(3)}` });
    tellSent.current(rows, { payer: payer.token, stay: outcome.end === 'partly' });
  }

  function change(changes: Partial<SendForm>): void {
    if (changes.to !== undefined) clearError(); // it was about the other address
    setForm((before) => ({ ...before, ...changes }));
  }
  function close(): void {
    clearError();
    onClose();
  }
  const sheet = { closeLabel: t('app.close'), onClose: close, locked: running !== undefined };
  const alert = error && (
    <div role="alert" ref={showFromTop}>
      <ErrorText>{error}</ErrorText>
    </div>
  );
  const seedPrompt = seed !== undefined && !running && (
    <SeedTextArea label={t('send.unlockLabel')} placeholder={t('send.unlockPlaceholder')} value={seed} onChange={setSeed} />
  );

  if (!review) {
    return (
      <Sheet
        {...sheet}
        title={t('send.title')}
        subtitle={<Spendable sompi={view.budget} />}
        foot={<SendFormFoot view={view} formId={formId} />}
      >
        {alert}
        {seedPrompt && <div ref={typeHere}>{seedPrompt}</div>}
        <form className="stack" id={formId} onSubmit={openReview}>
          <SendFormFields form={form} view={view} status={status} takesFocus={!seedPrompt} onChange={change} />
        </form>
      </Sheet>
    );
  }

  const { order, payer } = review;
  const state = { running, inParts, status };
  const keys = { ...state, walletToken: payer.token, onBack: back, onConsolidate: () => setMerging(true), onSend: () => void pay(review) };
  function back(): void {
    setReview(undefined);
    clearError();
  }
  function merged(): void {
    setMerging(false);
    setReview(undefined);
    tryWhole();
    toast.show('good', t('send.consolidationSentTitle'), t('send.consolidationSentBody'));
  }
  return (
    <Sheet
      {...sheet}
      title={t('send.confirmTitle')}
      foot={<ConfirmKeys key={inParts ? 'parts' : 'whole'} {...keys} />}
    >
      <div className="stack" ref={showFromTop}>
        {alert}
        <PartsNote {...state} />
        <PaymentFacts order={order} fee={feeRange(order.feeSompi, status?.note_count, inParts)} noteCount={status?.note_count} />
        {seedPrompt}
      </div>
      {isMerging && status && (
        <Suspense>
          <ConsolidateDialog status={status} onClose={() => setMerging(false)} onDone={merged} />
        </Suspense>
      )}
    </Sheet>
  );
}

/** What is new stands at the top, and the user may have scrolled down. */
function showFromTop(news: HTMLElement | null): void {
  news?.closest('.sheet-body')?.scrollTo?.(0, 0);
}

/** A phrase must not go into the next best field. */
function typeHere(prompt: HTMLElement | null): void {
  prompt?.querySelector('textarea')?.focus();
}

/** A payment that runs has the draft: nobody may send it again meanwhile. */
function startOf(prefillTo: string | undefined, token: string | undefined): SendForm {
  if (prefillTo !== undefined) return { ...EMPTY_FORM, ...readPaymentText(prefillTo) };
  return { ...EMPTY_FORM, ...(engineBusy() ? undefined : loadSendDraft(token)) };
}
