import type { ComponentProps } from 'react';
import './Address.css';

interface AddressProps extends Pick<ComponentProps<'button'>, 'title' | 'onClick'> {
  children: string;
}

/** A whole address in groups of five, as people compare it. Copied, it has no spaces. */
export function Address({ children: address, ...pressed }: AddressProps) {
  const start = address.includes(':') ? 1 : 0;
  const looks = start ? ['kind', 'start'] : ['start'];
  const groups = (address.match(/^[^:]*:|.{1,5}/g) ?? []).map((group, place) => (
    <span key={`${place} ${group}`} className={looks[place]}>
      {group}
    </span>
  ));
  if (!pressed.onClick) return <p className="address">{groups}</p>;
  return (
    <button type="button" className="address" {...pressed}>
      {groups}
    </button>
  );
}
