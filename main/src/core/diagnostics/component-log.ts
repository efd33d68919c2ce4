import type { DiagnosticChannel, DiagnosticDetails, DiagnosticLevel } from '#shared/diagnostics/event.ts';
import { isEventEnabled, isOfDocumentSync } from './document-sync/allow-sets.ts';
import { summarizeError } from './error-summary.ts';
import { diagnosticsLogger } from './logger.ts';

interface ComponentOptions {
  /** Ties the events of one run together. */
  operationId?: string;
  /** Begins the fingerprints of warnings and errors; by default channel and module do. */
  fingerprintPrefix?: string;
}

type EventDetails = Pick<
  DiagnosticDetails,
  'operationId' | 'fingerprint' | 'message' | 'repeatCount' | 'sampled' | 'droppedCount'
>;

interface StepOptions<Result> {
  /** Goes with each event of the step. */
  payload?: object;
  /** What the end tells. */
  outcome?(result: Result): object;
  /** How bad it is when the step fails. */
  failureLevel?: 'warn' | 'error' | 'fatal';
  /** Groups the failures; by default they are named after the event. */
  fingerprint?: string;
  /** Printed with the error. */
  failureLine?: string;
}

export type ComponentLog = ReturnType<typeof componentLog>;

/**
 * The log of one component of the main process. Events are named in snake_case. Payloads are stored as they
 * are: no token, cookie or password.
 */
export function componentLog(channel: DiagnosticChannel, module: string, options: ComponentOptions = {}) {
  const { operationId, fingerprintPrefix = `${channel}.${module}` } = options;

  const fingerprintOf = (level: DiagnosticLevel, event: string, given?: string) => {
    if (isOfDocumentSync(module)) return given ?? `${channel}.${module}.${event}`;
    if (level === 'debug' || level === 'info') return given;
    return (given ?? `${fingerprintPrefix}.${event}`).replaceAll('-', '_');
  };
  const writerOf =
    (level: DiagnosticLevel) =>
    (event: string, payload?: object, details: EventDetails = {}): void => {
      if (!isEventEnabled(module, event)) return;
      const fingerprint = fingerprintOf(level, event, details.fingerprint);
      diagnosticsLogger.log({
        level,
        channel,
        module,
        event,
        ...(operationId && { operationId }),
        ...(payload && { payload }),
        ...details,
        ...(fingerprint && { fingerprint }),
      });
    };

  const log = {
    debug: writerOf('debug'),
    info: writerOf('info'),
    warn: writerOf('warn'),
    error: writerOf('error'),
    fatal: writerOf('fatal'),

    /** Whether an event would be written: ask before a payload that is costly to make. */
    isEnabled: (event: string): boolean => isEventEnabled(module, event),

    /**
     * Logs `<name>_started` and how it ended, `<name>_finished` or `<name>_failed`, with the time it took; a
     * failure goes on to the caller.
     */
    async step<Result>(
      name: string,
      work: () => Result | Promise<Result>,
      options: StepOptions<Result> = {},
    ): Promise<Result> {
      const { payload, outcome, failureLevel = 'error', fingerprint, failureLine } = options;
      const startedAt = performance.now();
      const elapsed = () => ({ durationMs: Math.round(performance.now() - startedAt) });
      log.info(`${name}_started`, payload);
      try {
        const result = await work();
        log.info(`${name}_finished`, { ...payload, ...outcome?.(result), ...elapsed() });
        return result;
      } catch (error) {
        const failure = { ...payload, ...elapsed(), error: summarizeError(error) };
        log[failureLevel](`${name}_failed`, failure, { fingerprint });
        if (failureLine) console.error(failureLine, error);
        throw error;
      }
    },
  };
  return log;
}
