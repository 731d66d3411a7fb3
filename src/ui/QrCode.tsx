import { type ComponentProps, type ReactNode, useDeferredValue, useMemo } from 'react';
import './QrCode.css';
import { qrSvgDataUrl } from './qrSvg';
import { Run } from './Run';

interface QrCodeProps extends ComponentProps<'figure'> {
  text: string;
  label: string;
}

export function QrCode({ text, label, ...rest }: QrCodeProps) {
  // A long link takes a phone a tenth of a second: who is typing it goes first.
  const latest = useDeferredValue(text);
  const source = useMemo(() => draw(latest), [latest]);
  if (!source) return <QrWaiting />;
  return (
    <figure {...rest} className="qr">
      <img src={source} alt={label} width={440} height={440} />
    </figure>
  );
}

/** None for a text that is too long for a QR code. */
function draw(text: string): string | undefined {
  try {
    return qrSvgDataUrl(text);
  } catch {
    return undefined;
  }
}

/** Keeps the place of a code that cannot be made yet, and says why. */
export function QrWaiting({ children }: { children?: ReactNode }) {
  return (
    <figure className="qr qr-empty">
      <Run />
      {children}
    </figure>
  );
}
