import { diagnosticsLogger } from '../../core/diagnostics/logger.ts';
import { summarizeStartupError } from './startup-error.ts';

/** A step of start-up that was reached. */
export function logStep(module: string, event: string, payload?: Record<string, unknown>): void {
  diagnosticsLogger.info({ channel: 'startup', module, event, ...(payload && { payload }) });
}

export interface FailedStep {
  module: string;
  event: string;
  error: unknown;
  /** Default "error". */
  level?: 'error' | 'fatal';
  payload?: Record<string, unknown>;
}

export function logFailedStep({ module, event, error, level = 'error', payload }: FailedStep): void {
  diagnosticsLogger[level]({
    channel: 'startup',
    module,
    event,
    fingerprint: `startup.${event}`,
    payload: { ...payload, error: summarizeStartupError(error) },
  });
}
