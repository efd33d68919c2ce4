import type { DiagnosticEvent } from './event.ts';
import type { DiagnosticEventError } from './normalize.ts';

/** The key under which a dropped event is counted. */
export function dropKeyOf(event: DiagnosticEvent): string {
  return event.fingerprint || `${event.channel}.${event.level}.${event.module}.${event.event}`;
}

/** The same for records that failed validation. */
export function schemaDropKey(error: DiagnosticEventError): string {
  return `schema.${error}`;
}
