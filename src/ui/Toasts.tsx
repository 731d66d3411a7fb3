import { createContext, type ReactNode, useCallback, useContext, useMemo, useState } from 'react';
import { createPortal } from 'react-dom';
import { clock } from '../platform/clock';
import { Lamp } from './Lamp';
import './Toasts.css';

export type ToastKind = 'good' | 'bad' | 'info';

export interface ToastApi {
  show: (kind: ToastKind, title: string, body?: string) => void;
}

interface Toast {
  id: number;
  kind: ToastKind;
  title: string;
  body: string | undefined;
}

export const TOAST_MS = 6_000;
const MOST = 3;
const TONES = { good: undefined, info: 'off', bad: 'bad' } as const;

export const ToastContext = createContext<ToastApi>({ show: () => {} });

/** Short news that need no answer. */
export function useToast(): ToastApi {
  return useContext(ToastContext);
}

let lastId = 0;

export function ToastProvider({ children }: { children: ReactNode }) {
  const [toasts, setToasts] = useState<readonly Toast[]>([]);
  const remove = useCallback((id: number) => setToasts((list) => list.filter((toast) => toast.id !== id)), []);
  const api = useMemo<ToastApi>(
    () => ({
      show(kind, title, body) {
        lastId += 1;
        const toast = { id: lastId, kind, title, body };
        setToasts((list) => [...list.slice(1 - MOST), toast]);
        void clock.sleep(TOAST_MS).then(() => remove(toast.id));
      },
    }),
    [remove],
  );
  return (
    <ToastContext value={api}>
      {children}
      {createPortal(
        <div className="toasts" role="status" aria-live="polite" aria-atomic={false}>
          {toasts.map(({ id, kind, title, body }) => (
            <div
              key={id}
              role="presentation"
              className={`toast ${kind}`}
              onMouseDown={(event) => event.preventDefault()} // the focus, and a phone's keyboard, stay with the field
              onClick={() => remove(id)}
            >
              <Lamp tone={TONES[kind]} />
              <p>{title}</p>
              {body && <p>{body}</p>}
            </div>
          ))}
        </div>,
        document.body,
      )}
    </ToastContext>
  );
}
