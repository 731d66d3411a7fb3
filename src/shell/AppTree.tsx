import { StrictMode } from 'react';
import { ToastProvider } from '../ui/Toasts';
import { ErrorBoundary } from './ErrorBoundary';
import { MainRoot, type MainRootProps } from './MainRoot';

/** All that is drawn. */
export function AppTree(props: MainRootProps) {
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
