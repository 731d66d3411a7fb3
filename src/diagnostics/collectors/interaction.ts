import { clock } from '../../platform/clock';
import { currentAction, finishLog, isLoggingOn, logEvent, logEventLater, startAction } from '../../platform/eventLog';
import { getCurrentScreen } from '../../ui/screenName';
import { controlAt, describeElement, isPrivate, nameOf, readElement } from './describeElement';

/** A click that long after the press does not belong to it. */
const PRESS_LIVES_MS = 2_000;
/** What a click opens is drawn first; then the log has its turn. */
const SHOWN_BY_MS = 500;

/** What the user does, never what is typed. */
export function collectInteraction(signal: AbortSignal): void {
  let pressedAt = -Infinity;

  function listen<Name extends keyof DocumentEventMap>(name: Name, hear: (event: DocumentEventMap[Name]) => void): void {
    const whileOn = (event: DocumentEventMap[Name]) => isLoggingOn() && hear(event);
    document.addEventListener(name, whileOn, { capture: true, signal });
  }

  listen('pointerdown', () => {
    pressedAt = clock.pageNow();
    startAction('tap');
  });

  listen('click', ({ target, isTrusted }) => {
    const control = controlAt(target);
    if (!control) return;
    // Without a press, a key clicked the button, or a script did.
    if (clock.pageNow() - pressedAt > PRESS_LIVES_MS) startAction(isTrusted ? 'key' : 'script');
    pressedAt = -Infinity;
    const action = currentAction();
    const press_ms = action && Math.round(clock.pageNow() - action.at);
    const describe = readElement(control);
    logEventLater('ui', 'tap', () => ({ ...describe(), trusted: isTrusted || undefined, press_ms }));
    void clock.sleep(SHOWN_BY_MS, signal).then(finishLog);
  });

  listen('submit', ({ target }) => {
    startAction('submit');
    const id = target instanceof Element ? nameOf(target) : undefined;
    logEvent('ui', 'submit', { id, screen: getCurrentScreen() });
  });

  listen('change', ({ target }) => {
    const control = controlAt(target);
    if (!control) return;
    const facts = describeElement(control);
    if (control instanceof HTMLSelectElement) {
      logEvent('ui', 'select', { ...facts, ...choiceOf(control) });
    } else if (control instanceof HTMLInputElement && ['checkbox', 'radio'].includes(control.type)) {
      logEvent('ui', 'toggle', { ...facts, checked: control.checked });
    } else if (control instanceof HTMLInputElement || control instanceof HTMLTextAreaElement) {
      logEvent('ui', 'field', { ...facts, filled: control.value !== '' });
    }
  });

  listen('paste', ({ target }) => {
    const control = controlAt(target);
    if (control) logEvent('ui', 'paste', { ...describeElement(control) });
  });

  listen('keydown', (event) => {
    const command = event.key.length === 1 && (event.ctrlKey || event.metaKey);
    if (event.key !== 'Escape' && !command) return;
    startAction('key');
    logEvent('ui', 'key', { combo: comboOf(event), screen: getCurrentScreen() });
  });

  const onBack = () => {
    if (!isLoggingOn()) return;
    startAction('back');
    logEvent('nav', 'back', { screen: getCurrentScreen() });
  };
  window.addEventListener('vesh:back', onBack, { capture: true, signal });
}

/** The value only when it is a word of our code; of a private list not even the place. */
function choiceOf(select: HTMLSelectElement) {
  if (isPrivate(select)) return {};
  const isWord = /^[a-z][\w-]{0,15}$/i.test(select.value) && !/\d{3}/.test(select.value);
  return { choice: isWord ? select.value : undefined, index: select.selectedIndex };
}

function comboOf({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): string {
  const held = [ctrlKey && 'Ctrl', metaKey && 'Meta', altKey && 'Alt', shiftKey && 'Shift'];
  return [...held.filter(Boolean), key.length === 1 ? key.toUpperCase() : key].join('+');
}
