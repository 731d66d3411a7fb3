import './Steps.css';

/** The steps of a payment, under their scale; the words beside it say the same. `active`: number of the current one. */
export function Steps({ labels, active }: { labels: readonly string[]; active: number }) {
  const state = (place: number) => (place < active ? 'done' : place === active ? 'active' : 'idle');
  return (
    <ol className="steps" aria-hidden>
      {labels.map((label, place) => (
        <li key={label} data-state={state(place)}>
          {label}
        </li>
      ))}
    </ol>
  );
}
