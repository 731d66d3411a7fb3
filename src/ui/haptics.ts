// The phone answers a press with a short tap. Only in the phone shell; a phone without the means stays still.
import { phonePlugin } from '../platform/phoneShell';
import { isPhoneApp } from '../platform/platformKind';

export function lightHaptic(): void {
  void play(() => phonePlugin('Haptics').impact({ style: 'LIGHT' }), 8);
}

export function hapticSuccess(): void {
  void play(() => phonePlugin('Haptics').notification({ type: 'SUCCESS' }), [25, 40, 25]);
}

async function play(ask: () => Promise<unknown>, vibration: number | number[]): Promise<void> {
  if (!isPhoneApp()) return;
  try {
    await ask();
  } catch {
    navigator.vibrate?.(vibration);
  }
}

/** Gives the function that ends it. */
export function installClickHaptics(): () => void {
  if (!isPhoneApp()) return () => {};
  const onClick = ({ target }: Event) => {
    if (target instanceof Element && target.closest('button, a, input[type="checkbox"], .txrow')) lightHaptic();
  };
  document.addEventListener('click', onClick, true);
  return () => document.removeEventListener('click', onClick, true);
}
