// Reads one QR code with the camera, and hands over what it says.
import { useEffect, useId, useRef, useState } from 'react';
import '../i18n/en/app-settings';
import { type MessageKey, useT } from '../i18n/translate';
import { Button } from './Button';
import { Modal } from './Modal';
import './QrScanner.css';

interface QrScannerProps {
  /** Called once. */
  onResult: (text: string) => void;
  onClose: () => void;
}

const FAILURES: Partial<Record<string, MessageKey>> = {
  NotAllowedError: 'qrScanner.denied',
  SecurityError: 'qrScanner.denied',
  NotFoundError: 'qrScanner.noCamera',
};

export function QrScanner({ onResult, onClose }: QrScannerProps) {
  const t = useT();
  const title = useId();
  return (
    <Modal scope="scanner" className="scanner" labelledBy={title} onClose={onClose}>
      <h2 id={title} className="unseen">
        {t('qrScanner.dialogAria')}
      </h2>
      <Camera onResult={onResult} onClose={onClose} />
    </Modal>
  );
}

function Camera({ onResult, onClose }: QrScannerProps) {
  const t = useT();
  const video = useRef<HTMLVideoElement>(null);
  const [failure, setFailure] = useState<MessageKey>();
  // The camera keeps running when the caller is drawn again.
  const latest = useRef(onResult);
  useEffect(() => {
    latest.current = onResult;
  });

  useEffect(() => {
    const closed = new AbortController();
    scan(video.current!, closed.signal).then(
      (text) => text !== undefined && latest.current(text),
      (error: Error) => !closed.signal.aborted && setFailure(FAILURES[error.name] ?? 'qrScanner.failed'),
    );
    return () => closed.abort();
  }, []);

  return (
    <>
      <video ref={video} muted playsInline />
      <div className="scanner-window" aria-hidden />
      <p className="scanner-hint" role="status">
        {t(failure ?? 'qrScanner.hint')}
      </p>
      <Button onClick={onClose}>{t(failure ? 'qrScanner.close' : 'qrScanner.cancel')}</Button>
    </>
  );
}

/** Gives the first text that is read; nothing when it was closed before. The camera is off afterwards, come what may. */
async function scan(video: HTMLVideoElement, closed: AbortSignal): Promise<string | undefined> {
  const cameras = navigator.mediaDevices as MediaDevices | undefined;
  if (!cameras) throw new Error('no-camera-api');
  const camera = cameras.getUserMedia({ video: { facingMode: 'environment' }, audio: false });
  try {
    const [{ default: read }, stream] = await Promise.all([import('jsqr'), camera]);
    if (closed.aborted) return undefined;
    video.srcObject = stream;
    await video.play();
    const canvas = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!;
    while (!closed.aborted) {
      await new Promise(requestAnimationFrame);
      const text = readFrame(video, canvas, read);
      if (text) return text;
    }
    return undefined;
  } finally {
    // Also one that the user allows after closing.
    void camera.then(
      (stream) => stream.getTracks().forEach((track) => track.stop()),
      () => {},
    );
  }
}

type Read = typeof import('jsqr').default;

function readFrame(video: HTMLVideoElement, canvas: CanvasRenderingContext2D, read: Read): string | undefined {
  const { videoWidth: width, videoHeight: height } = video;
  if (video.readyState < video.HAVE_CURRENT_DATA || width === 0) return undefined;
  if (canvas.canvas.width !== width || canvas.canvas.height !== height) {
    Object.assign(canvas.canvas, { width, height });
  }
  canvas.drawImage(video, 0, 0, width, height);
  return read(canvas.getImageData(0, 0, width, height).data, width, height, { inversionAttempts: 'dontInvert' })?.data;
}
