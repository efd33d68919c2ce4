import type { DiagnosticChannel } from '#shared/diagnostics/event.ts';
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { type FsErrorSummary, summarizeFsError } from './fs-error.ts';
import { diagnosticsLogger } from './logger.ts';

type Payload = Record<string, unknown>;

interface ScopeOptions {
  /** Ties the events of one run together. */
  operationId?: string;
  /** Begins the fingerprints of warnings and errors; by default channel and module do. */
  fingerprintPrefix?: string;
}

interface StepOptions<Result> {
  /** Goes with the start and with a failure. */
  payload?: Payload;
  /** What the end tells. */
  outcome?(result: Result): Payload;
  /** How bad it is when the step fails. */
  failureLevel?: 'warn' | 'error' | 'fatal';
  /** Groups the failures; by default they are named after the event. */
  fingerprint?: string;
  /** Printed with the error. */
  failureLine?: string;
}

/** The log of one component. Payloads are stored as they are: no token, cookie or password. */
export type ComponentLog = ReturnType<typeof componentLog>;

export function componentLog(channel: DiagnosticChannel, module: string, options: ScopeOptions = {}) {
  const { operationId, fingerprintPrefix = `${channel}.${module}` } = options;
  const details = (event: string, payload?: Payload) => ({
    channel,
    module,
    event,
    ...(operationId && { operationId }),
    ...(payload && { payload }),
  });
  const trouble = (event: string, payload?: Payload, fingerprint = `${fingerprintPrefix}.${event}`) => ({
    ...details(event, payload),
    fingerprint: fingerprint.replaceAll('-', '_'),
  });
  const log = {
    info: (event: string, payload?: Payload) => diagnosticsLogger.info(details(event, payload)),
    warn: (event: string, payload?: Payload) => diagnosticsLogger.warn(trouble(event, payload)),
    error: (event: string, payload?: Payload) => diagnosticsLogger.error(trouble(event, payload)),

    /** Logs `<name>_started` and how it ended, `<name>_finished` or `<name>_failed`; a failure goes on to the caller. */
    async step<Result>(
      name: string,
      work: () => Result | Promise<Result>,
      options: StepOptions<Result> = {},
    ): Promise<Result> {
      const { payload, outcome, failureLevel = 'error', fingerprint, failureLine } = options;
      log.info(`${name}_started`, payload);
      try {
        const result = await work();
        log.info(`${name}_finished`, outcome?.(result));
        return result;
      } catch (error) {
        const failure = { ...payload, error: summarizeStartupError(error) };
        diagnosticsLogger[failureLevel](trouble(`${name}_failed`, failure, fingerprint));
        if (failureLine) console.error(failureLine, error);
        throw error;
      }
    },
  };
  return log;
}

/** A system error with the beginning of its stack. */
export function summarizeStartupError(
  value: unknown,
): (FsErrorSummary & { stackPreview?: string }) | { message: string } {
  if (!(value instanceof Error)) return { message: String(value) };
  const stackPreview = value.stack?.slice(0, diagnosticsRuntimeLimits.errorStackPreviewMaxChars);
  return { ...summarizeFsError(value), ...(stackPreview && { stackPreview }) };
}
