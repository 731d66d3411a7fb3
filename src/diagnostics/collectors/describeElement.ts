// What the log may say about an element that the user touched: names and labels, never what stands in it.
import { getCurrentScreen } from '../../ui/screenName';

const TARGETS =
  'button, a[href], [role=button], [role=tab], [role=menuitem], [role=switch], [role=checkbox], [role=radio], [role=option], [role=link], input, select, textarea, label, summary, [data-diag]';
/** Marks what shows people, wallets or words of a phrase: their labels are data. */
const PRIVATE = '[data-diag-private]';

export interface ElementFacts {
  el: string;
  id?: string;
  role?: string;
  type?: string;
  cls?: string;
  ui_label?: string;
  scope?: string;
  disabled?: true;
  screen?: string;
}

/** The control that was meant; undefined when the target is not an element. */
export function controlAt(target: EventTarget | null): Element | undefined {
  return target instanceof Element ? (target.closest(TARGETS) ?? target) : undefined;
}

export function isPrivate(element: Element): boolean {
  return element.closest(PRIVATE) !== null || element.querySelector(PRIVATE) !== null;
}

export const describeElement = (element: Element): ElementFacts => readElement(element)();

/** Reads the element at once: it may be gone a moment later. What the log may say of it is judged when asked for. */
export function readElement(element: Element): () => ElementFacts {
  // By attribute: an SVG has no text `className`, and the `id` of a form may be a field of that name.
  const attribute = (name: string) => element.getAttribute(name) ?? undefined;
  const hidden = isPrivate(element);
  const names = namesOf(element, hidden);
  const label = hidden ? undefined : labelOf(element);
  const scope = readScope(element);
  const role = attribute('role');
  const type = element instanceof HTMLInputElement ? element.type : undefined;
  const classNames = [...element.classList];
  const disabled = (element instanceof HTMLButtonElement && element.disabled) || undefined;
  const screen = getCurrentScreen() || undefined;
  return () => {
    const facts = {
      el: element.tagName.toLowerCase(),
      id: safeUiNameAmong(names),
      role,
      type,
      cls: safeClasses(classNames),
      ui_label: safeUiLabel(label),
      scope: safeUiName(scope.name) ?? safeUiLabel(scope.label),
      disabled,
      screen,
    };
    return Object.fromEntries(Object.entries(facts).filter(([, value]) => value !== undefined)) as unknown as ElementFacts;
  };
}

/** What our code calls it. */
export const nameOf = (element: Element): string | undefined => safeUiNameAmong(namesOf(element, isPrivate(element)));

/** In a private area `id` and `name` may be made of data, too. */
function namesOf(element: Element, hidden: boolean): (string | null)[] {
  return ['data-diag', 'data-testid', ...(hidden ? [] : ['id', 'name'])].map((name) => element.getAttribute(name));
}

const safeUiNameAmong = (names: (string | null)[]) => names.map(safeUiName).find(Boolean);

function safeClasses(classNames: readonly string[]): string | undefined {
  const names = classNames.filter((name) => /^[a-z][\w-]{0,30}$/i.test(name));
  return names.slice(0, 3).join('.') || undefined;
}

function labelOf(element: Element): string | null | undefined {
  const given = element.getAttribute('aria-label') || element.getAttribute('title');
  if (given) return given;
  const showsItsText = element.matches('button, a, summary, label, [role]');
  return showsItsText ? element.textContent?.slice(0, 60) : undefined;
}

function readScope(element: Element): { name?: string | null; label?: string | null } {
  const scope = element.closest('[data-diag-scope], [role=dialog]');
  if (!scope) return {};
  const name = scope.getAttribute('data-diag-scope');
  return scope.closest(PRIVATE) ? { name } : { name, label: scope.getAttribute('aria-label') };
}

/** A name from our code. Identifiers of wallets or payments have digits. */
function safeUiName(text: string | null | undefined): string | undefined {
  return text && /^[a-z][\w.:-]{0,48}$/i.test(text) && !/\d{4}/.test(text) ? text : undefined;
}

/** A label without digits, so that no amount, address or code passes. */
function safeUiLabel(text: string | null | undefined): string | undefined {
  const label = text?.replace(/\s+/g, ' ').trim();
  return label && /^[\p{L}\p{M} '’&\-.,!?()/]{1,40}$/u.test(label) ? label : undefined;
}
