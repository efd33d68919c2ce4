import { diagnosticsStorageLimits } from '../storage-limits.ts';

/** Stands for all kinds beyond the ones that are told apart. */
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

/** Under which kind to count in a map that must not grow without end. */
export function trackedKind(tracked: ReadonlyMap<string, unknown>, kind: string): string {
  return tracked.has(kind) || tracked.size < diagnosticsStorageLimits.eventKindTrackedMax
    ? kind
    : OTHER_KINDS;
}
