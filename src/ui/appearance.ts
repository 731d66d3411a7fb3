// One dark theme, an accent of the user's choice, and less to draw where that is too much.
import { getStored, removeStored, setStored } from '../platform/storage';

export interface AccentColor {
  label: string;
  base: string;
  hover: string;
  /** Text on the accent. */
  ink: string;
}

export const ACCENTS = {
  green: { label: 'Green', base: '#19e37d', hover: '#4bff9d', ink: '#032013' },
  teal: { label: 'Teal', base: '#17d6be', hover: '#3ee6d1', ink: '#04211c' },
  violet: { label: 'Violet', base: '#9d8bff', hover: '#b4a6ff', ink: '#140a2e' },
  amber: { label: 'Amber', base: '#ffb020', hover: '#ffc44d', ink: '#2e1c00' },
  rose: { label: 'Rose', base: '#ff6f9c', hover: '#ff8fb3', ink: '#2e0a17' },
  ice: { label: 'Ice', base: '#4db8ff', hover: '#7accff', ink: '#04182e' },
} satisfies Record<string, AccentColor>;

export type AccentName = keyof typeof ACCENTS;
export const DEFAULT_ACCENT: AccentName = 'green';

/** The style variables that carry the accent, and what each takes from it. */
const ACCENT_VARS: Record<string, (accent: AccentColor) => string> = {
  '--ember': ({ base }) => base,
  '--ember-hover': ({ hover }) => hover,
  '--ember-ink': ({ ink }) => ink,
  '--ember-soft': ({ base }) => hexToRgba(base, 0.12),
  '--ember-rgb': ({ base }) => hexToRgbTriplet(base),
  '--glow-1': ({ base }) => hexToRgba(base, 0.08),
  '--glow-2': ({ base }) => hexToRgba(base, 0.05),
};

/** Called before the first paint. */
export function applyStoredAppearance(): void {
  // Every device returned to green once, when the colours were made anew.
  if (!getStored('accent.rebrand.green')) {
    setStored('accent.rebrand.green', '1');
    removeStored('accent');
  }
  document.documentElement.removeAttribute('data-theme');
  setMeta('theme-color', '#050806');
  setMeta('apple-mobile-web-app-status-bar-style', 'black-translucent');
  applyAccent(currentAccent());
  // Another tab chose one.
  addEventListener('storage', ({ key }) => key === 'accent' && applyAccent(currentAccent()));
  document.body.classList.toggle('reduced-effects', isWeakWebView(navigator));
}

/** Their glows and motion stutter. */
export function isWeakWebView({ userAgent, hardwareConcurrency = 8 }: Partial<Navigator>): boolean {
  const agent = userAgent ?? '';
  return (
    /\bWebKitGTK\b/i.test(agent) ||
    (agent.includes('AppleWebKit') && !/Chrome|Edg|Safari\/\d/.test(agent)) ||
    (/android/i.test(agent) && hardwareConcurrency <= 4)
  );
}

/** The user, or a weak web view, wants nothing to move. */
export function wantsStillness(): boolean {
  return (
    document.body.classList.contains('reduced-effects') || matchMedia('(prefers-reduced-motion: reduce)').matches
  );
}

function setMeta(name: string, content: string): void {
  document.querySelector<HTMLMetaElement>(`meta[name="${name}"]`)?.setAttribute('content', content);
}

export function currentAccent(): AccentName {
  const stored = getStored('accent') ?? '';
  return Object.hasOwn(ACCENTS, stored) ? (stored as AccentName) : DEFAULT_ACCENT;
}

export function setAccent(name: AccentName): void {
  applyAccent(name);
  if (name === DEFAULT_ACCENT) removeStored('accent');
  else setStored('accent', name);
}

export function applyAccent(name: AccentName): void {
  const { style } = document.documentElement;
  for (const [variable, value] of Object.entries(ACCENT_VARS)) {
    // The style sheet's own values are green.
    if (name === DEFAULT_ACCENT) style.removeProperty(variable);
    else style.setProperty(variable, value(ACCENTS[name]));
  }
}

export function hexToRgba(colour: string, alpha: number): string {
  return `rgba(${channels(colour).join(', ')}, ${alpha})`;
}

export function hexToRgbTriplet(colour: string): string {
  return channels(colour).join(' ');
}

const channels = (colour: string) => [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16));
