/** A choice that needs a sentence. */
export function Explained({ name, note }: { name: string; note: string }) {
  return (
    <>
      {name}
      <br />
      <span className="note">{note}</span>
    </>
  );
}
