import type { DiagnosticEvent } from './event.ts';
import type { DiagnosticEventError } from './normalize.ts';

/** Under which key a dropped event is counted. */
export function dropKeyOf(event: DiagnosticEvent): string {
  return event.fingerprint || `${event.channel}.${event.level}.${event.module}.${event.event}`;
}

/** The same for a record that never became an event. */
export function schemaDropKey(error: DiagnosticEventError): string {
  return `schema.${error}`;
}
