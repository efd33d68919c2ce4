import { DatabaseSync } from 'node:sqlite';
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { buildEventFilter, type EventFilter } from './event-filter.ts';
import type { LogRow } from './log-row.ts';

/** Estimated size of a row without its payload. */
const ROW_OVERHEAD_BYTES = 320;

export interface KindGroup {
  channel: string;
  module: string;
  event: string;
  count: number;
  payloadBytes: number;
  minTs: number;
  maxTs: number;
}

/** The read-only store of one day. It may still be written to. */
export class LogDbReader implements Disposable {
  readonly #db: DatabaseSync;

  constructor(dbPath: string) {
    this.#db = new DatabaseSync(dbPath, {
      readOnly: true,
      timeout: diagnosticsRuntimeLimits.sqliteBusyTimeoutMs,
    });
  }

  /** The matching events, oldest first. */
  iterateEvents(filter: EventFilter): IterableIterator<LogRow> {
    const { sql, values } = buildEventFilter(filter);
    const rows = this.#db.prepare(`SELECT * FROM log_events WHERE ${sql} ORDER BY ts, id`).iterate(...values);
    return rows as unknown as IterableIterator<LogRow>;
  }

  /** Time and estimated size of the matching events, newest first. */
  iterateSizesDesc(filter: EventFilter): IterableIterator<{ ts: number; bytes: number }> {
    const { sql, values } = buildEventFilter(filter);
    const rows = this.#db
      .prepare(
        `SELECT ts, ifnull(payload_bytes, 0) + ${ROW_OVERHEAD_BYTES} AS bytes
         FROM log_events WHERE ${sql} ORDER BY ts DESC, id DESC`,
      )
      .iterate(...values);
    return rows as unknown as IterableIterator<{ ts: number; bytes: number }>;
  }

  getIdRange(): { minId: number; maxId: number } | undefined {
    const range = this.#db.prepare('SELECT min(id) AS minId, max(id) AS maxId FROM log_events').get();
    return typeof range?.minId === 'number' ? (range as { minId: number; maxId: number }) : undefined;
  }

  summarizeIdRange(fromId: number, toId: number): KindGroup[] {
    const groups = this.#db
      .prepare(
        `SELECT channel, module, event, count(*) AS count, total(payload_bytes) AS payloadBytes,
           min(ts) AS minTs, max(ts) AS maxTs
         FROM log_events WHERE id BETWEEN ? AND ? GROUP BY channel, module, event`,
      )
      .all(fromId, toId);
    return groups as unknown as KindGroup[];
  }

  close(): void {
    this.#db.close();
  }

  [Symbol.dispose](): void {
    this.close();
  }
}

export function openLogDbReader(dbPath: string): LogDbReader {
  return new LogDbReader(dbPath);
}
