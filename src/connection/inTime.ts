import '../i18n/en/start';
import { t } from '../i18n/translate';
import { within } from '../platform/within';

const READ_WITHIN_MS = 10_000;

/**
 * The desktop host may leave a question unanswered: that must hold up neither whoever asks again and again nor a payment.
 * `hostMs`: how long the host itself may wait for somebody else.
 */
export function inTime<Answer>(answer: Promise<Answer>, hostMs = 0): Promise<Answer> {
  return within(hostMs + READ_WITHIN_MS, t('desktopServices.silent'), answer);
}
