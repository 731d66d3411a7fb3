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
