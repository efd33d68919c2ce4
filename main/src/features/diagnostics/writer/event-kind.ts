import { diagnosticsStorageLimits } from '../storage-limits.ts';

/** Combines all kinds beyond the maximum number. */
export const OTHER_KINDS = '__other_kinds__';

export function kindOf({
  channel,
  module,
  event,
}: {
  channel: string;
  module: string;
  event: string;
}): string {
  return `${channel}.${module}.${event}`;
}

/** The key for counting an event; limits the size of the map. */
export function trackedKind(tracked: ReadonlyMap<string, unknown>, kind: string): string {
  return tracked.has(kind) || tracked.size < diagnosticsStorageLimits.eventKindTrackedMax
    ? kind
    : OTHER_KINDS;
}
