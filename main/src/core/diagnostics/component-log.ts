import type { DiagnosticChannel } from '#shared/diagnostics/event.ts';
import { diagnosticsLogger } from './logger.ts';

type Payload = Record<string, unknown>;

export interface ComponentLog {
  info(event: string, payload?: Payload): void;
  warn(event: string, payload?: Payload): void;
  error(event: string, payload?: Payload): void;
}

/** The log of one component. Payloads are stored as they are: no token, cookie or password. */
export function componentLog(channel: DiagnosticChannel, module: string): ComponentLog {
  const details = (event: string, payload?: Payload) => ({ channel, module, event, payload });
  const fingerprint = (event: string) => `${channel}.${module}.${event}`.replaceAll('-', '_');
  return {
    info: (event, payload) => diagnosticsLogger.info(details(event, payload)),
    warn: (event, payload) =>
      diagnosticsLogger.warn({ ...details(event, payload), fingerprint: fingerprint(event) }),
    error: (event, payload) =>
      diagnosticsLogger.error({ ...details(event, payload), fingerprint: fingerprint(event) }),
  };
}
