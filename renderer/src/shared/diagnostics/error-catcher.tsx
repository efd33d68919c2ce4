import { Component, type ErrorInfo, type ReactNode } from 'react';
import { forgetFailedLoads } from '../load-later.tsx';
import { reportRenderError } from './render-errors.ts';

export interface ErrorCatcherProps {
  /** Under which the log has what it caught. */
  name: string;
  children: ReactNode;
  onError?(error: unknown, componentStack: string): void;
  /** Stands in place of what failed; `retry` renders that anew. */
  fallback(retry: () => void): ReactNode;
}

/** Keeps what fails to render from taking the rest of the page with it. */
export class ErrorCatcher extends Component<ErrorCatcherProps, { hasFailed: boolean }> {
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
    return this.state.hasFailed ? this.props.fallback(this.#retry) : this.props.children;
  }
}
