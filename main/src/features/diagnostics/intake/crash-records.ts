import { summarizeError, summarizeRejection } from '#shared/diagnostics/errors.ts';
import type { DiagnosticRecord } from '#shared/diagnostics/event.ts';

export interface GonePage {
  pageId: number;
  reason: string;
  exitCode: number;
}

export function uncaughtException(error: unknown): DiagnosticRecord {
  return {
    level: 'fatal',
    channel: 'app',
    process: 'main',
    module: 'process',
    event: 'uncaught_exception',
    fingerprint: `main.uncaught_exception.${error instanceof Error ? error.name : typeof error}`,
    payload: summarizeError(error),
  };
}

export function unhandledRejection(reason: unknown): DiagnosticRecord {
  return {
    level: 'error',
    channel: 'app',
    process: 'main',
    module: 'process',
    event: 'unhandled_rejection',
    fingerprint: 'main.unhandled_rejection',
    payload: summarizeRejection(reason),
  };
}

export function renderProcessGone({ pageId, reason, exitCode }: GonePage): DiagnosticRecord {
  return {
    level: reason === 'clean-exit' ? 'info' : 'fatal',
    channel: 'app',
    process: 'main',
    module: 'desktop-shell',
    event: 'render_process_gone',
    fingerprint: `renderer.gone.${reason}`,
    payload: { pageId, reason, exitCode },
  };
}
