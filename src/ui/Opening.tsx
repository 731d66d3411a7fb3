import { useSyncExternalStore } from 'react';
import { createPortal } from 'react-dom';
import '../i18n/en/start';
import { useT } from '../i18n/translate';
import { Run } from './Run';
import './Toasts.css';

/** What to say while a part of the app is on its way. */
export function useOpeningText(): string {
  const t = useT();
  return t(useSyncExternalStore(watchNetwork, () => navigator.onLine) ? 'bootLoader.opening' : 'status.deviceOffline');
}

function watchNetwork(tell: () => void): () => void {
  const changes = ['online', 'offline'];
  for (const change of changes) window.addEventListener(change, tell);
  return () => {
    for (const change of changes) window.removeEventListener(change, tell);
  };
}

/** In the place of what will float over the page: shows that the press was taken. */
export function Opening() {
  const text = useOpeningText();
  return createPortal(
    <div className="toasts" role="status">
      <div className="toast">
        <Run />
        <p>{text}</p>
      </div>
    </div>,
    document.body,
  );
}
