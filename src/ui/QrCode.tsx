import { type ReactNode, useMemo } from 'react';
import './QrCode.css';
import { qrSvgDataUrl } from './qrSvg';
import { Run } from './Run';

export function QrCode({ text, label }: { text: string; label: string }) {
  const source = useMemo(() => qrSvgDataUrl(text), [text]);
  return (
    <figure className="qr">
      <img src={source} alt={label} width={440} height={440} />
    </figure>
  );
}

/** Keeps the place of a code that cannot be made yet, and says why. */
export function QrWaiting({ children }: { children: ReactNode }) {
  return (
    <figure className="qr qr-empty">
      <Run />
      {children}
    </figure>
  );
}
