import type { DiagnosticChannel, DiagnosticDetails, DiagnosticLevel } from '#shared/diagnostics/event.ts';
import { summarizeError } from './error-summary.ts';
import { diagnosticsLogger } from './logger.ts';

interface ComponentOptions {
  /** Groups the events of one operation. */
  operationId?: string;
  /** Prefix of the fingerprints of warnings and errors; by default channel and module. */
  fingerprintPrefix?: string;
  /** The fingerprint of every event that is written without one. Without this, only warnings and errors get one. */
  fingerprintOf?(event: string): string;
  /** Whether events of this name are written. Without this, all are. */
  isEnabled?(event: string): boolean;
}

type EventDetails = Pick<
  DiagnosticDetails,
  'operationId' | 'fingerprint' | 'message' | 'repeatCount' | 'sampled' | 'droppedCount'
>;

interface StepOptions<Result> {
  /** Added to every event of the step. */
  payload?: object;
  /** Additional payload of the `finished` event. */
  outcome?(result: Result): object;
  /** Level of the `failed` event. */
  failureLevel?: 'warn' | 'error' | 'fatal';
  /** Fingerprint of the `failed` event; by default derived from its name. */
  fingerprint?: string;
  /** Called with the error before it is rethrown. */
  onFailure?(error: unknown): void;
}

export type ComponentLog = ReturnType<typeof componentLog>;

/**
 * The logger of one component of the main process. Event names are snake_case. Payloads are stored as they
 * are: never pass tokens, cookies or passwords.
 */
export function componentLog(channel: DiagnosticChannel, module: string, options: ComponentOptions = {}) {
  const { operationId, fingerprintPrefix = `${channel}.${module}`, isEnabled = () => true } = options;

  const fingerprintOf = (level: DiagnosticLevel, event: string, given?: string) => {
    if (options.fingerprintOf) return given ?? options.fingerprintOf(event);
    if (level === 'debug' || level === 'info') return given;
    return (given ?? `${fingerprintPrefix}.${event}`).replaceAll('-', '_');
  };
  const writerOf =
    (level: DiagnosticLevel) =>
    (event: string, payload?: object, details: EventDetails = {}): void => {
      if (!isEnabled(event)) return;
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

    /** Whether the event would be written. Check it before building an expensive payload. */
    isEnabled,

    /**
     * Logs `<name>_started`, then `<name>_finished` or `<name>_failed` with the duration. Errors are
     * rethrown.
     */
    async step<Result>(
      name: string,
      work: () => Result | Promise<Result>,
      options: StepOptions<Result> = {},
    ): Promise<Result> {
      const { payload, outcome, failureLevel = 'error', fingerprint, onFailure } = options;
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
        onFailure?.(error);
        throw error;
      }
    },
  };
  return log;
}
