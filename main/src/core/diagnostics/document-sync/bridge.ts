/*
 * Gives document sync its own log functions, one for each level, which all lead to the shared
 * diagnostics logger. An event first has to pass the switches, then gets its prefixed module, the
 * main process as its origin and a fingerprint.
 */
import type { DiagnosticDetails, DiagnosticLevel } from '#shared/diagnostics/event.ts';
import { diagnosticsLogger } from '../logger.ts';
import { isDocSyncEventEnabled, withModulePrefix } from './allow-sets.ts';

export type DocSyncEventDetails = Pick<
  DiagnosticDetails,
  | 'channel'
  | 'module'
  | 'event'
  | 'message'
  | 'operationId'
  | 'fingerprint'
  | 'repeatCount'
  | 'sampled'
  | 'payload'
  | 'droppedCount'
>;

type DocSyncEvent = DocSyncEventDetails & { level: Exclude<DiagnosticLevel, 'fatal'> };

/** Writes an event of document sync, unless the switches of its diagnostics leave it out. */
function logDocSyncEvent(event: DocSyncEvent): void {
  // The switches see the module as the caller named it, before the prefix is added.
  if (!isDocSyncEventEnabled(event)) return;
  const module = withModulePrefix(event.module);
  // The event is spread first so that the fields after it win. Without a fingerprint of their own,
  // events with equal channel, module and name share one.
  diagnosticsLogger.log({
    ...event,
    process: 'main',
    module,
    fingerprint: event.fingerprint ?? [event.channel, module, event.event].join('.'),
  });
}

export const docSyncLog = {
  debug: (event: DocSyncEventDetails) => logDocSyncEvent({ ...event, level: 'debug' }),
  info: (event: DocSyncEventDetails) => logDocSyncEvent({ ...event, level: 'info' }),
  warn: (event: DocSyncEventDetails) => logDocSyncEvent({ ...event, level: 'warn' }),
  error: (event: DocSyncEventDetails) => logDocSyncEvent({ ...event, level: 'error' }),
};
