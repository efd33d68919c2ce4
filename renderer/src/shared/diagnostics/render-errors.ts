import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { summarizePageError } from './page-error.ts';
import { rendererLogger } from './renderer-logger.ts';

export type RenderErrorEvent = 'react.caught_error' | 'react.uncaught_error' | 'react.recoverable_error';

interface RenderError {
  event: RenderErrorEvent;
  error: unknown;
  /** The error boundary that caught it. */
  boundary?: string;
  componentStack?: string;
  caughtBy?: string;
}

export function reportRenderError({ event, error, boundary, componentStack, caughtBy }: RenderError): void {
  const summary = summarizePageError(error);
  rendererLogger.error({
    channel: 'app',
    module: 'react',
    event,
    message: summary.message,
    fingerprint: `react.${event}.${boundary ?? 'root'}.${summary.message || 'unknown'}`,
    payload: {
      ...summary,
      boundary,
      componentStack: componentStack?.slice(0, diagnosticsRuntimeLimits.componentStackPreviewMaxChars),
      caughtBy,
    },
  });
}
