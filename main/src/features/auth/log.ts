import { APIError } from '#shared/http/api-error.ts';
import { diagnosticsLogger } from '../../core/diagnostics/logger.ts';

type Payload = Record<string, unknown>;

export interface AuthLog {
  info(event: string, payload?: Payload): void;
  warn(event: string, payload?: Payload): void;
  error(event: string, payload?: Payload): void;
}

/** The log of one component of the sign-in. Payloads are stored as they are: no token, cookie or password. */
export function authLog(module: string): AuthLog {
  const details = (event: string, payload?: Payload) =>
    ({ channel: 'auth', module, event, payload }) as const;
  const fingerprint = (event: string) => `auth.${module.replaceAll('-', '_')}.${event}`;
  return {
    info: (event, payload) => diagnosticsLogger.info(details(event, payload)),
    warn: (event, payload) =>
      diagnosticsLogger.warn({ ...details(event, payload), fingerprint: fingerprint(event) }),
    error: (event, payload) =>
      diagnosticsLogger.error({ ...details(event, payload), fingerprint: fingerprint(event) }),
  };
}

/** What a log event tells of a failure: never its cause or details, which may quote what was sent. */
export function toErrorContext(error: unknown): Payload {
  if (!(error instanceof Error)) return { errorMessage: String(error) };
  const { name: errorName, message: errorMessage } = error;
  return error instanceof APIError
    ? { errorName, errorMessage, status: error.status }
    : { errorName, errorMessage };
}
