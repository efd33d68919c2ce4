import { Component, type ErrorInfo, type ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { reportRenderError } from '../../diagnostics/render-errors.ts';
import { forgetFailedLoads } from '../../load-later.tsx';
import { Failure } from './failure.tsx';

interface ErrorBoundaryProps {
  /** Under which the log has what it caught. */
  name: string;
  children: ReactNode;
  onError?(error: unknown, componentStack: string): void;
  /** Stands in place of what failed; `retry` renders that anew. */
  fallback?(retry: () => void): ReactNode;
}

/** Keeps what fails to render from taking the rest of the page with it. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    reportRenderError({
      event: 'react.caught_error',
      error,
      boundary: this.props.name,
      componentStack: componentStack ?? undefined,
      caughtBy: 'error-boundary',
    });
    this.props.onError?.(error, componentStack ?? '');
  }

  readonly #retry = () => {
    forgetFailedLoads();
    this.setState({ hasFailed: false });
  };

  override render(): ReactNode {
    const { children, fallback } = this.props;
    if (!this.state.hasFailed) return children;
    return fallback ? fallback(this.#retry) : <PartFailed retry={this.#retry} />;
  }
}

function PartFailed({ retry }: { retry: () => void }) {
  const { t } = useTranslation('errors');
  return <Failure title={t('partFailed')} description={t('partFailedDescription')} onRetry={retry} />;
}
