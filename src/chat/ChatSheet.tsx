import type { ComponentProps } from 'react';
import '../i18n/en/start';
import { useT } from '../i18n/translate';
import { Sheet } from '../ui/Sheet';
import { useSettled } from './settled';

/** A sheet over the chat. */
export function ChatSheet({ children, ...rest }: Omit<ComponentProps<typeof Sheet>, 'closeLabel'>) {
  const t = useT();
  useSettled();
  return (
    <Sheet closeLabel={t('app.close')} {...rest}>
      <div className="stack" data-diag-private>
        {children}
      </div>
    </Sheet>
  );
}
