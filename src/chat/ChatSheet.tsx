import type { ComponentProps } from 'react';
import '../i18n/en/app-shell';
import { useT } from '../i18n/translate';
import { Sheet } from '../ui/Sheet';
import { useSettled } from './settled';

/** A sheet over the chat. */
export function ChatSheet(props: Omit<ComponentProps<typeof Sheet>, 'closeLabel'>) {
  const t = useT();
  useSettled();
  return <Sheet closeLabel={t('app.close')} {...props} />;
}
