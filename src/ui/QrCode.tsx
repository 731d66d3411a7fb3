import { type ComponentProps, type ReactNode, useDeferredValue, useMemo } from 'react';
import './QrCode.css';
import { qrSvgDataUrl } from './qrSvg';
import { Run } from './Run';

interface QrCodeProps extends ComponentProps<'figure'> {
  text: string;
  label: string;
}

export function QrCode({ text, label, ...rest }: QrCodeProps) {
  // It takes a phone a tenth of a second: the screen it is on, or who is typing a link, goes first.
  const latest = useDeferredValue(text, '');
  const source = useMemo(() => latest && draw(latest), [latest]);
  if (source === undefined) return <NoQrCode />;
  return (
    <figure {...rest} className="qr qr-card">
      {source && <img src={source} alt={label} width={440} height={440} />}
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

/** Keeps the place of a code that is still to come, and says why. */
export function QrWaiting({ children }: { children?: ReactNode }) {
  return (
    <NoQrCode>
      <Run />
      {children}
    </NoQrCode>
  );
}

/** Keeps the place of a code that there is nothing for. */
export function NoQrCode({ children }: { children?: ReactNode }) {
  return <figure className="qr qr-empty">{children}</figure>;
}
