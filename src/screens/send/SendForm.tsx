// What the send sheet holds while a payment is typed. The sheet keeps the texts; what they mean is worked out beside it.
import { Suspense, useRef, useState } from 'react';
import { serviceInUse } from '../../connection/serviceInUse';
import type { WalletStatus } from '../../connection/serviceRecords';
import '../../i18n/en/app-send';
import '../../i18n/en/app-settings';
import { RichText } from '../../i18n/RichText';
import { useT } from '../../i18n/translate';
import { normalizeAmountInput, sompiText, toCoins, typedSompi } from '../../ledger/amounts';
import { useContact } from '../../stores/contacts';
import { BALANCE_MASK, useHideBalances } from '../../stores/hideBalances';
import { AmountField, understoodAmount } from '../../ui/AmountField';
import { Button } from '../../ui/Button';
import { readClipboardText } from '../../platform/clipboard';
import { isVeshAddress, MEMO_MAX_BYTES, tidyAddress, truncateUtf8 } from '../../stores/paymentText';
import { Hint, TextArea, TextField } from '../../ui/Field';
import { later } from '../../ui/later';
import { LinkButton } from '../../ui/LinkButton';
import { Notice } from '../../ui/Notice';
import { Opening } from '../../ui/Opening';
import { Rows, SettingsRow } from '../../ui/Rows';
import { useToast } from '../../ui/Toasts';
import { formatUsd, usePrice } from '../../wallet/price';
import { ContactPicker } from '../contacts/ContactPicker';
import { SaveContactDialog } from '../contacts/SaveContactDialog';
import { budgetMessage, feeMessage, feeRange, readPaymentText, type SendForm, type SendView } from './sendModel';

/**
 * The scanner comes through its own dynamic import, so the place that shows it needs a Suspense
 * around it; Opening stands there until the code has arrived.
 */
const QrScanner = later(async () => (await import('../../ui/QrScanner')).QrScanner, { ahead: false });

interface SendFormProps {
  form: SendForm;
  view: SendView;
  /**
   * Takes only the fields that change. An explicit undefined is a change too: payeeName is cleared
   * that way, so whoever merges it must not skip undefined values.
   */
  onChange: (change: Partial<SendForm>) => void;
}

interface SendFormFieldsProps extends SendFormProps {
  status: WalletStatus | undefined;
  /** Typing begins here. */
  takesFocus: boolean;
}

/**
 * Focus goes to one field at most: the recipient while it is empty, otherwise the amount. The fee
 * can be set only when the service in use is not the browser one. Every field reports through
 * onChange and keeps no text of its own, so the form remains the single source.
 */
export function SendFormFields({ form, view, status, takesFocus, onChange }: SendFormFieldsProps) {
  const t = useT();
  const [addsMemo, setAddsMemo] = useState(false);
  // A memo that came with a link, a code or a draft shows its field without the button. addsMemo
  // is still false then, so the field does not take the focus.
  const showsMemo = addsMemo || form.memo !== '';
  // Where matchMedia does not exist the optional call gives undefined, and no field takes the
  // focus.
  const typesAtOnce = takesFocus && globalThis.matchMedia?.('(pointer: fine)').matches; // a phone's keyboard would cover the rest
  return (
    <>
      <Recipient form={form} view={view} takesFocus={typesAtOnce && !form.to} onChange={onChange} />
      <Amount form={form} view={view} takesFocus={typesAtOnce && form.to !== ''} onChange={onChange} />
      <div className="stack stack-close">
        {serviceInUse() !== 'browser' && <Fee fee={form.fee} noteCount={status?.note_count} onChange={onChange} />}
        {!showsMemo && (
          <div>
            <LinkButton onClick={() => setAddsMemo(true)}>{t('send.addMemo')}</LinkButton>
          </div>
        )}
      </div>
      {showsMemo && (
        <TextField
          label={t('send.memoLabel')}
          placeholder={t('send.memoPlaceholder')}
          // oxlint-disable-next-line jsx-a11y/no-autofocus -- it was just asked for
          autoFocus={addsMemo}
          data-diag-private
          value={form.memo}
          onChange={(text) => {
            setAddsMemo(true); // it stays when the last letter is deleted
            // The limit counts UTF-8 bytes, not characters, and it holds on every keystroke. A
            // two-byte letter such as é uses up two of them.
            onChange({ memo: truncateUtf8(text, MEMO_MAX_BYTES) });
          }}
          hint={<Hint>{t('send.memoHint')}</Hint>}
        />
      )}
      {view.notReady && <Hint tone="warn">{t(view.notReady.of, view.notReady.values)}</Hint>}
      {status?.synced && status.warming && (
        <Notice>
          <RichText of="send.warmBanner" />
        </Notice>
      )}
    </>
  );
}

export function Spendable({ sompi }: { sompi: bigint }) {
  const t = useT();
  const hidden = useHideBalances();
  // The price is read before the early return below, because hooks must run in the same order on
  // every render, whether balances are hidden or not.
  const usd = formatUsd(toCoins(sompi), usePrice());
  // The dollar value is left out along with the amount, since it would tell the balance just as
  // well.
  if (hidden) return t('send.spendable', { amount: BALANCE_MASK });
  return (
    <>
      {t('send.spendable', { amount: sompiText(sompi) })}
      {usd && (
        <>
          {' · '}
          <bdi className="num">{usd}</bdi>
        </>
      )}
    </>
  );
}

/**
 * The button may stand outside the form element: formId ties it to the form that it submits. It
 * works only while the view has an order, which means a valid address, an amount within the budget
 * and a wallet that is ready. The waiting note appears when only the wallet is missing.
 */
export function SendFormFoot({ view, formId }: { view: SendView; formId: string }) {
  const t = useT();
  // Undefined while the amount is zero or over budget; in the second case the amount field shows
  // the problem instead.
  const fee = feeMessage(view);
  return (
    <>
      {fee && <p className="note">{t(fee.of, fee.values)}</p>}
      {view.isWaiting && <p className="note">{t('send.waitingForSync')}</p>}
      <Button kind="primary" type="submit" form={formId} disabled={!view.order}>
        {t('send.reviewSend')}
      </Button>
    </>
  );
}

/**
 * An address gets in by typing, pasting, scanning or picking a contact. The paste button and the
 * scanner replace the whole payment, while typing and picking go through changeAddress, which
 * keeps the amount and the memo unless a full link was entered.
 */
function Recipient({ form: { to, payeeName }, view, takesFocus, onChange }: SendFormProps & { takesFocus: boolean }) {
  const t = useT();
  const toasts = useToast();
  // One state for all three dialogs, so two of them can never be open together.
  const [opened, setOpened] = useState<'scanner' | 'picker' | 'saving'>();
  const field = useRef<HTMLTextAreaElement>(null);
  const contact = useContact(to);
  const close = () => setOpened(undefined);
  // Another address has another name.
  const changeAddress = (text: string) => {
    const read = readPaymentText(text);
    // A link put into the field counts as a whole payment only when it has a question mark and a
    // valid address before it: with "?amount=1.5" the amount becomes 1.5. A bare address must not
    // take this way, because readPaymentText would return an empty amount and memo and wipe what
    // was typed.
    onChange(text.includes('?') && isVeshAddress(read.to) ? read : { to: tidyAddress(text), payeeName: undefined });
  };

  async function paste(): Promise<void> {
    const clipboard = await readClipboardText();
    // This replaces amount and memo as well: after a bare address both are empty.
    if (clipboard.ok) return onChange(readPaymentText(clipboard.text));
    // When the clipboard cannot be used, the field gets the focus so that the user can paste or
    // type there by hand.
    field.current?.focus();
    if (clipboard.reason === 'empty') toasts.show('info', t('send.clipboardEmptyTitle'), t('send.clipboardEmptyBody'));
    else toasts.show('bad', t('send.clipboardBlockedTitle'), t('send.clipboardBlockedBody'));
  }

  // An empty recipient is not marked as an error. Saving is offered only for a valid address that
  // no contact has yet.
  return (
    <>
      <div className="stack stack-close">
        <TextArea
          ref={field}
          label={t('send.recipientLabel')}
          helpers={
            <>
              <LinkButton aria-label={t('send.scanAria')} onClick={() => setOpened('scanner')}>
                {t('send.scan')}
              </LinkButton>
              <LinkButton onClick={() => void paste()}>{t('send.paste')}</LinkButton>
            </>
          }
          code
          placeholder={t('send.addrPlaceholder')}
          // oxlint-disable-next-line jsx-a11y/no-autofocus -- typing begins here
          autoFocus={takesFocus}
          valid={view.hasAddress}
          value={to}
          onChange={changeAddress}
          error={to.trim() && !view.hasAddress && t('send.badAddress')}
          hint={
            <>
              {contact && (
                <Hint tone="ok">
                  <RichText of="send.payingContact" values={{ name: contact.name }} />
                </Hint>
              )}
              {view.isOwnAddress && <Hint>{t('send.selfAddress')}</Hint>}
            </>
          }
        />
        <div className="helpers">
          <LinkButton onClick={() => setOpened('picker')}>{t('send.chooseContact')}</LinkButton>
          {view.hasAddress && !contact && <LinkButton onClick={() => setOpened('saving')}>{t('send.saveAsContact')}</LinkButton>}
        </div>
      </div>
      {opened === 'scanner' && (
        <Suspense fallback={<Opening />}>
          <QrScanner
            onClose={close}
            onResult={(text) => {
              close();
              // A code is read like pasted text, so one without an amount empties the amount typed
              // before.
              onChange(readPaymentText(text));
            }}
          />
        </Suspense>
      )}
      {opened === 'picker' && (
        <ContactPicker
          onClose={close}
          onPick={({ address }) => {
            close();
            // A plain contact address changes the recipient alone and drops the name that a former
            // link gave.
            changeAddress(address);
          }}
        />
      )}
      {opened === 'saving' && (
        <SaveContactDialog
          address={to.trim()}
          initialName={payeeName}
          onClose={() => {
            close();
            // The name from the link is suggested once. After the dialog has closed it is gone,
            // and opening it again starts without it.
            onChange({ payeeName: undefined });
          }}
        />
      )}
    </>
  );
}

function Amount({ form: { amount }, view, takesFocus, onChange }: SendFormProps & { takesFocus: boolean }) {
  const t = useT();
  const hidden = useHideBalances();
  const usd = formatUsd(toCoins(view.amount), usePrice());
  // Only the spendable and the maturing amounts pass through this function. The needed total and
  // the fee stay readable, since they follow from what was typed and not from the balance.
  const problem = budgetMessage(view, (text) => (hidden ? BALANCE_MASK : text));
  // Text that normalizes to nothing, such as "five", is an error; an untouched or blank field is
  // not.
  const isNone = amount.trim() !== '' && normalizeAmountInput(amount) === '';
  const understood = view.amount > 0n && [understoodAmount(amount), usd && `≈ ${usd}`].filter(Boolean).join(' · ');
  // The button for the maximum writes view.most as text: with 100 coins and a highest fee of 0.03
  // it fills in 99.97. The text does not follow when the balance or the fee changes later.
  return (
    <AmountField
      label={t('send.amountLabel')}
      helpers={<LinkButton onClick={() => onChange({ amount: sompiText(view.most) })}>{t('send.max')}</LinkButton>}
      // oxlint-disable-next-line jsx-a11y/no-autofocus -- typing begins here when the recipient is known
      autoFocus={takesFocus}
      value={amount}
      onChange={(text) => onChange({ amount: text })}
      error={isNone ? t('requestAmount.enterAmount') : problem && t(problem.of, problem.values)}
      hint={
        understood && (
          <Hint>
            <bdi className="num">{understood}</bdi>
          </Hint>
        )
      }
    />
  );
}

function Fee({ fee, noteCount, onChange }: { fee: string; noteCount: number | undefined; onChange: SendFormProps['onChange'] }) {
  const t = useT();
  // Zero means that no usable fee was typed, and the summary then says automatic. sendView draws
  // the same line at zero.
  const custom = typedSompi(fee);
  // The typed fee is left out on purpose, so the placeholder keeps showing the range without it.
  // Without a note count feeRange reckons with a full transaction.
  const automatic = feeRange(undefined, noteCount);
  const understood = understoodAmount(fee);
  return (
    <Rows>
      <SettingsRow
        title={t('send.networkFee')}
        summary={custom > 0n ? t('send.veshAmount', { amount: sompiText(custom) }) : t('send.automatic')}
      >
        <TextField
          label={t('send.networkFee')}
          placeholder={t('send.feePlaceholder', { min: sompiText(automatic.from), max: sompiText(automatic.upTo) })}
          inputMode="decimal"
          // oxlint-disable-next-line jsx-a11y/no-autofocus -- it was just opened
          autoFocus
          value={fee}
          onChange={(text) => onChange({ fee: text })}
          hint={
            <>
              {understood && (
                <Hint>
                  <bdi className="num">{understood}</bdi>
                </Hint>
              )}
              <Hint>{t('send.feeHint')}</Hint>
            </>
          }
        />
      </SettingsRow>
    </Rows>
  );
}
