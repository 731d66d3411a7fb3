// The desktop host may leave a question unanswered: that must hold up neither whoever asks again and again nor a payment.
import '../i18n/en/start';
import { t } from '../i18n/translate';
import { clock } from '../platform/clock';

const READ_WITHIN_MS = 10_000;

/** `hostMs`: how long the host itself may wait for somebody else. */
export async function inTime<Answer>(answer: Promise<Answer>, hostMs = 0): Promise<Answer> {
  const answered = new AbortController();
  const silence = clock.sleep(hostMs + READ_WITHIN_MS, answered.signal).then(() => Promise.reject(new Error(t('desktopServices.silent'))));
  return Promise.race([answer, silence]).finally(() => answered.abort());
}
