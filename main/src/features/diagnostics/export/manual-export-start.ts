import { setImmediate as yieldToEventLoop } from 'node:timers/promises';
import type { EventFilter } from '../store/event-filter.ts';
import type { LogDbReader } from '../store/log-db-reader.ts';

const ROWS_BETWEEN_YIELDS = 10_000;

/**
 * Finds the first event of an export so that the newest ones fit into the size limit; undefined if all fit.
 */
export async function findManualExportStart(
  reader: LogDbReader,
  filter: EventFilter,
  maxRawBytes: number,
): Promise<number | undefined> {
  let total = 0;
  let rows = 0;
  for (const { ts, bytes } of reader.iterateSizesDesc(filter)) {
    total += bytes;
    if (total > maxRawBytes) return ts + 1;
    if (++rows % ROWS_BETWEEN_YIELDS === 0) await yieldToEventLoop();
  }
  return undefined;
}
