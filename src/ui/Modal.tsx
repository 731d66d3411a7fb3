import { type ReactNode, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useBackHandler } from './backStack';
import './Modal.css';

interface ModalProps {
  className: string;
  /** Id of the heading that names it. */
  labelledBy: string;
  onClose: () => void;
  children: ReactNode;
}

/** What floats over the page. Behind it nothing can be reached; when it is gone, the focus is where it was. */
export function Modal({ className, labelledBy, onClose, children }: ModalProps) {
  const layer = useRef<HTMLDivElement>(null);
  const [focusBefore] = useState(() => document.activeElement);
  useBackHandler(true, onClose);

  useEffect(() => {
    const own = layer.current!;
    const behind = ([...document.body.children] as HTMLElement[]).filter(
      (element) => element !== own && !element.inert && !element.matches('.toasts, script'),
    );
    for (const element of behind) element.inert = true;
    const { overflow } = document.body.style;
    document.body.style.overflow = 'hidden';
    if (!own.contains(document.activeElement)) own.querySelector<HTMLElement>('[role="dialog"]')!.focus();
    return () => {
      for (const element of behind) element.inert = false;
      document.body.style.overflow = overflow;
      if (focusBefore instanceof HTMLElement) focusBefore.focus();
    };
  }, [focusBefore]);

  return createPortal(
    <div ref={layer}>
      <div className="scrim" onClick={onClose} aria-hidden />
      <section className={className} role="dialog" aria-modal aria-labelledby={labelledBy} tabIndex={-1}>
        {children}
      </section>
    </div>,
    document.body,
  );
}
