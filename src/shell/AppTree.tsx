import { StrictMode, useLayoutEffect } from 'react';
import { ToastProvider } from '../ui/Toasts';
import { ErrorBoundary } from './ErrorBoundary';
import { MainRoot, type MainRootProps } from './MainRoot';

/** All that is drawn. */
export function AppTree({ onDrawn, ...props }: MainRootProps & { onDrawn?: () => void }) {
  useLayoutEffect(() => onDrawn?.(), [onDrawn]);
  return (
    <StrictMode>
      <ToastProvider>
        <ErrorBoundary>
          <MainRoot {...props} />
        </ErrorBoundary>
      </ToastProvider>
    </StrictMode>
  );
}
