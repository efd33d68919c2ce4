/*
 * Builds the log records of document sync, along with the timings and tallies that can go into
 * them. Both log functions go through `recordOf`, which reads the project id from the page store
 * at the time of the call.
 */
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { summarizePageError } from '#renderer/shared/diagnostics/page-error.ts';
import { rendererLogger } from '#renderer/shared/diagnostics/renderer-logger.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

type SyncModule = 'renderer-sync' | 'renderer-map';

/** Writes down what the page does with the news of a folder. */
export function logSync(module: SyncModule, event: string, payload: object): void {
  rendererLogger.info(recordOf(module, event, payload));
}

export function warnSync(module: SyncModule, event: string, payload: object, error: unknown): void {
  rendererLogger.warn(recordOf(module, event, { ...payload, error: summarizePageError(error) }));
}

/**
 * The payload is spread last, so a `projectId` of its own replaces the current one.
 */
function recordOf(module: SyncModule, event: string, payload: object) {
  return {
    channel: 'document-sync' as const,
    module: `document-sync.${module}`,
    event,
    payload: { projectId: pageStore.get(projectIdAtom), ...payload },
  };
}

/** Each call answers the milliseconds since the one before. */
export function startWatch(): () => number {
  let last = performance.now();
  return () => {
    const now = performance.now();
    const time = now - last;
    last = now;
    // Rounds to a tenth: 12.34 gives 12.3. `last` keeps the exact time, so rounding errors do not
    // add up over many calls.
    return Math.round(time * 10) / 10;
  };
}

export function countBy<Item>(items: Iterable<Item>, keyOf: (item: Item) => string): Record<string, number> {
  const counts: Record<string, number> = {};
  // Keys 'a', 'b', 'a' give { a: 2, b: 1 }. `keyOf` runs twice for each item and must answer the
  // same both times.
  for (const item of items) counts[keyOf(item)] = (counts[keyOf(item)] ?? 0) + 1;
  return counts;
}
