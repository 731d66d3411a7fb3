import './Address.css';

/** A whole address in groups of five, as people compare it. Copied, it has no spaces. */
export function Address({ children: address }: { children: string }) {
  const groups = address.match(/^[^:]*:|.{1,5}/g) ?? [];
  return (
    <p className="address">
      {groups.map((group, place) => (
        <span key={`${place} ${group}`}>{group}</span>
      ))}
    </p>
  );
}
