import { Component, type ErrorInfo, type ReactNode } from 'react';
import '../i18n/en/start';
import { t } from '../i18n/translate';
import { logError } from '../platform/eventLog';
import { Button } from '../ui/Button';
import { Gate } from '../ui/Gate';

/** Takes the place of a screen that has failed. What is around it keeps running. */
export class ErrorBoundary extends Component<{ children: ReactNode }, { failure?: unknown }> {
  override state: { failure?: unknown } = {};

  static getDerivedStateFromError(failure: unknown) {
    return { failure };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    logError('err', 'render', error, { component_stack: componentStack });
    console.error('wallet UI crashed:', error, componentStack);
  }

  override render(): ReactNode {
    if (!('failure' in this.state)) return this.props.children;
    return (
      <Gate>
        <div className="stack stack-close" role="alert">
          <h1 className="title">{t('errorBoundary.title')}</h1>
          <p className="quiet">{t('errorBoundary.body')}</p>
        </div>
        <p className="note code">{String(this.state.failure)}</p>
        <Button kind="primary" onClick={() => location.reload()}>
          {t('errorBoundary.reload')}
        </Button>
      </Gate>
    );
  }
}
