import type { CSSProperties } from 'react';
import './Bone.css';

/** Keeps the place of a text that will come. */
export function Bone({ width, small }: { width: string; small?: boolean }) {
  const line: CSSProperties = small ? { marginBlock: '0.25rem', blockSize: '0.5rem' } : { marginBlock: '0.3rem' };
  return <i className="bone" style={{ inlineSize: width, ...line }} />;
}
