/*
 * Shows how far a payment or a merge has come: a scale over three steps, a caption, and the time
 * passed and left. The stage and progress come from outside; only the seconds are counted here.
 * SendScene mounts Stage under the stage as its key, so a new stage starts from zero seconds. From
 * those seconds Stage works out the share done, whether the proof is slow, and the line of times.
 */
import '../../i18n/en/app-settings';
import { t, useLanguage } from '../../i18n/translate';
import { useElapsedSeconds } from '../../ui/displayHooks';
import { Reading } from '../../ui/Reading';
import { Scale } from '../../ui/Scale';
import { Steps } from '../../ui/Steps';
import { formatRemaining } from '../../wallet/durations';
import type { SendProgress, SendStage } from '../../wallet/pipeline';
import './SendScene.css';

interface SendSceneProps {
  stage?: SendStage | undefined;
  /** Of the whole operation. */
  estimateMs?: number | undefined;
  progress?: SendProgress | undefined;
  /** Time passed and left is said beside it. */
  untimed?: boolean;
}

/**
 * Warming and proving share the first step, so they fill the same third of the scale.
 */
const STEPS = { warming: 0, proving: 0, signing: 1, broadcasting: 2 } as const;
/** From then on a proof counts as slow. */
const SLOW_SECONDS = 15;

/** A payment, or a merge of notes, while it is proved, signed and sent. */
export function SendScene({ stage = 'proving', ...rest }: SendSceneProps) {
  return (
    <div className="stack stack-close" role="status">
      {/* Each stage counts its own time. */}
      <Stage key={stage} stage={stage} {...rest} />
    </div>
  );
}

function Stage({ stage, estimateMs, progress, untimed }: SendSceneProps & { stage: SendStage }) {
  useLanguage();
  const seconds = useElapsedSeconds(true) ?? 0;
  // Warming has its own estimate in the progress, which the caption tells.
  const remaining = stage === 'warming' ? undefined : formatRemaining(estimateMs, seconds * 1_000);
  const isSlow = stage === 'proving' && seconds >= SLOW_SECONDS;
  const elapsed =
    seconds < 60
      ? t('sendScene.elapsedSecs', { s: seconds })
      : t('sendScene.elapsedMinSecs', { m: Math.floor(seconds / 60), s: seconds % 60 });
  // Before the fifth second a blank holds the line's place, so the layout does not jump. The times
  // are hidden from screen readers, because the status region around them would announce every
  // tick.
  return (
    <>
      <Reading
        scale={<Scale steps at={shareDone(stage, seconds, estimateMs, progress)} />}
        below={<Steps labels={[t('sendScene.stepProve'), t('sendScene.stepSign'), t('sendScene.stepSend')]} active={STEPS[stage]} />}
      />
      <p className="note send-caption">{caption(stage, isSlow, progress)}</p>
      {!untimed && (
        <p className="note" aria-hidden>
          {seconds >= 5 ? [elapsed, remaining].filter(Boolean).join(' · ') : <>&nbsp;</>}
        </p>
      )}
      {(stage === 'warming' || isSlow) && <p className="note">{t('sendScene.reassure')}</p>}
    </>
  );
}

/** Of the three steps together, from 0 to 1; undefined while nobody can tell. */
function shareDone(stage: SendStage, seconds: number, estimateMs?: number, progress?: SendProgress): number | undefined {
  // The middle of the step: 0.5 for signing, about 0.83 for broadcasting.
  if (stage === 'signing' || stage === 'broadcasting') return (STEPS[stage] + 0.5) / 3;
  // A percentage of the first third: 12.34 gives about 0.041.
  if (stage === 'warming') return progress?.warmingPct === undefined ? undefined : progress.warmingPct / 300;
  // Held at 95 percent of the first third, about 0.317, however long the proof takes. Half of the
  // estimate gives about 0.167.
  return estimateMs && Math.min(0.95, (seconds * 1_000) / estimateMs) / 3;
}

function caption(stage: SendStage, isSlow: boolean, progress: SendProgress | undefined): string {
  // A note replaces the whole caption, percentage included.
  if (stage === 'warming') return progress?.note ?? t('sendScene.warmingCaption', { details: warmingDetails(progress) });
  if (stage === 'signing') return t('sendScene.signingCaption');
  if (stage === 'broadcasting') return t('sendScene.broadcastingCaption');
  return t(isSlow ? 'sendScene.slowCaption' : 'sendScene.provingCaption');
}

function warmingDetails({ warmingPct, warmingEtaSecs = 0 }: Partial<SendProgress> = {}): string {
  const details = [
    warmingPct !== undefined && `${warmingPct.toFixed(1)}%`,
    warmingEtaSecs > 0 && t('sendScene.warmEta', { n: Math.max(1, Math.round(warmingEtaSecs / 60)) }),
  ];
  // Each detail brings its own separator, so with none the caption gets an empty string.
  return details.flatMap((detail) => (detail ? ` · ${detail}` : [])).join('');
}
