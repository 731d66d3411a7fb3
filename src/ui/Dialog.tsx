import { type ReactNode, useId } from 'react';
import './Dialog.css';
import { Modal } from './Modal';

interface DialogProps {
  /** Its name in the log. */
  scope?: string | undefined;
  title: ReactNode;
  /** Id of what is read out with the title. */
  describedBy?: string;
  keys?: ReactNode;
  onClose: () => void;
  /** What Escape and the phone's back key do instead of closing it. */
  onBack?: () => void;
  children: ReactNode;
}

/** Only for what cannot be undone, and for short lists. `keys`: its buttons, the verb last. */
export function Dialog(props: DialogProps) {
  const titleId = useId();
  return (
    <Modal
      className="dialog"
      scope={props.scope}
      labelledBy={titleId}
      describedBy={props.describedBy}
      onClose={props.onClose}
      onBack={props.onBack}
    >
      <h2 className="title" id={titleId}>
        {props.title}
      </h2>
      {props.children}
      {props.keys && <div className="dialog-keys">{props.keys}</div>}
    </Modal>
  );
}
