// How long something takes, in words.
import '../i18n/en/status';
import { t } from '../i18n/translate';

/** For the state of the wallet: the longer it takes, the rougher. "" when it is not known. */
export function formatStatusDuration(seconds: number | undefined): string {
  if (seconds === undefined || !Number.isFinite(seconds) || seconds < 0) return '';
  if (seconds < 45) return t('status.lessThanMinute');
  const { hours, minutes } = inHours(seconds);
  if (hours === 0) return t('status.aboutMinutes', { count: minutes });
  if (hours >= 6) return t('status.severalHours');
  return minutes > 0 ? t('status.aboutHoursMinutes', { h: hours, m: minutes }) : t('status.aboutHours', { count: hours });
}

/** Until the scan is done, however long that is. */
export function fmtEtaText(seconds: number): string {
  if (seconds < 45) return t('fmtEta.underMinute');
  const { hours, minutes } = inHours(seconds);
  if (hours === 0) return t('fmtEta.minutes', { m: minutes });
  return minutes > 0 ? t('fmtEta.hoursMinutes', { h: hours, m: minutes }) : t('fmtEta.hours', { h: hours });
}

function inHours(seconds: number): { hours: number; minutes: number } {
  const minutes = Math.round(seconds / 60);
  return { hours: Math.floor(minutes / 60), minutes: minutes % 60 };
}

/** Time that has passed, or that a task still needs. */
export function formatElapsedText(seconds: number): string {
  if (!Number.isFinite(seconds) || seconds < 0) return t('formatElapsed.zero');
  if (seconds < 60) return t('formatElapsed.seconds', { s: seconds });
  const [m, s] = [Math.floor(seconds / 60), seconds % 60];
  return s > 0 ? t('formatElapsed.minutesSeconds', { m, s }) : t('formatElapsed.minutes', { m });
}

/** Until a moment that was estimated; undefined when none was. */
export function formatRemaining(targetMs: number | undefined, nowMs: number): string | undefined {
  if (targetMs === undefined) return undefined;
  const seconds = Math.round((targetMs - nowMs) / 1_000);
  if (seconds <= 0) return t('timing.anyMoment');
  if (seconds < 60) return t('timing.secondsLeft', { s: seconds });
  const [m, s] = [Math.floor(seconds / 60), seconds % 60];
  return s >= 10 ? t('timing.minutesSecondsLeft', { m, s }) : t('timing.minutesLeft', { m });
}
