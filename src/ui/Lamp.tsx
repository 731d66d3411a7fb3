import './Lamp.css';

/** Lit: ready. Off: not updating. Bad: trouble. The words beside it say the same. */
export function Lamp({ tone }: { tone?: 'off' | 'bad' | undefined }) {
  return <i className={tone ? `lamp lamp-${tone}` : 'lamp'} />;
}
