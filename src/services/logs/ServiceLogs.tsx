import { type ComponentProps, lazy, Suspense } from 'react';

const ServiceLogsDialog = lazy(async () => ({ default: (await import('./ServiceLogsDialog')).ServiceLogsDialog }));

/** The dialog, loaded when somebody opens it. */
export function ServiceLogs(props: ComponentProps<typeof ServiceLogsDialog>) {
  return (
    <Suspense>
      <ServiceLogsDialog {...props} />
    </Suspense>
  );
}
