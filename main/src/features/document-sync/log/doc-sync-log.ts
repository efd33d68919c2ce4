import type { DiagnosticChannel } from '#shared/diagnostics/event.ts';
import { type ComponentLog, componentLog } from '../../../core/diagnostics/component-log.ts';
import { isEventEnabled } from './kept-events.ts';

/** The logger of one component of document sync. Only the events in `kept-events.ts` are written. */
export function docSyncLog(
  channel: DiagnosticChannel,
  component: string,
  options: { operationId?: string } = {},
): ComponentLog {
  const module = `document-sync.${component}`;
  return componentLog(channel, module, {
    ...options,
    fingerprintOf: (event) => `${channel}.${module}.${event}`,
    isEnabled: (event) => isEventEnabled(component, event),
  });
}
