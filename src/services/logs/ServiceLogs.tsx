import { type ComponentProps, Suspense } from 'react';
import { later } from '../../ui/later';
import { Opening } from '../../ui/Opening';

const ServiceLogsDialog = later(async () => (await import('./ServiceLogsDialog')).ServiceLogsDialog, { ahead: false });

/** The dialog, loaded when somebody opens it. */
export function ServiceLogs(props: ComponentProps<typeof ServiceLogsDialog>) {
  return (
    <Suspense fallback={<Opening />}>
      <ServiceLogsDialog {...props} />
    </Suspense>
  );
}
