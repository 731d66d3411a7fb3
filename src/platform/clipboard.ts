import { isPhoneApp } from './platformKind';
import { phonePlugin } from './phoneShell';

/** False when this device does not let us. */
export async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return copyByCommand(text);
  }
}

/** The old way, which also works on pages without encryption. */
function copyByCommand(text: string): boolean {
  const focusBefore = document.activeElement;
  const area = document.createElement('textarea');
  area.value = text;
  area.readOnly = true; // no phone keyboard
  area.style.cssText = 'position: fixed; opacity: 0';
  try {
    // Inside a dialog, because the page behind it cannot be selected.
    ([...document.querySelectorAll('[role="dialog"]')].at(-1) ?? document.body).append(area);
    area.select();
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    area.remove();
    if (focusBefore instanceof HTMLElement) focusBefore.focus({ preventScroll: true });
  }
}

export type ClipboardRead = { ok: true; text: string } | { ok: false; reason: 'empty' | 'unavailable' | 'denied' };

export async function readClipboardText(): Promise<ClipboardRead> {
  if (isPhoneApp()) {
    try {
      return found((await phonePlugin('Clipboard').read()).value);
    } catch {
      // The browser's clipboard may still answer.
    }
  }
  if (!globalThis.navigator?.clipboard?.readText) return { ok: false, reason: 'unavailable' };
  try {
    return found(await navigator.clipboard.readText());
  } catch {
    return { ok: false, reason: 'denied' };
  }
}

function found(value: string): ClipboardRead {
  const text = value.trim();
  return text ? { ok: true, text } : { ok: false, reason: 'empty' };
}
