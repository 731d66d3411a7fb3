/** How each of these screens begins. */
export function Heading({ eyebrow, title, intro }: { eyebrow: string; title: string; intro?: string | undefined }) {
  return (
    <header className="stack stack-close across">
      <p className="label">{eyebrow}</p>
      <h1 className="title">{title}</h1>
      {intro && <p className="note">{intro}</p>}
    </header>
  );
}
