import type { SQLInputValue } from 'node:sqlite';
import type { DiagnosticChannel } from '#shared/diagnostics/event.ts';

/** Which events are meant; every limit is inclusive and may be missing. */
export interface EventFilter {
  fromTs?: number;
  toTs?: number;
  /** None means all. */
  channels?: readonly DiagnosticChannel[];
}

export interface FilterCondition {
  /** For a WHERE clause; the values are bound, never part of the text. */
  sql: string;
  values: SQLInputValue[];
}

export function buildEventFilter({ fromTs, toTs, channels = [] }: EventFilter): FilterCondition {
  const conditions: string[] = [];
  const values: SQLInputValue[] = [];
  if (fromTs !== undefined) {
    conditions.push('ts >= ?');
    values.push(fromTs);
  }
  if (toTs !== undefined) {
    conditions.push('ts <= ?');
    values.push(toTs);
  }
  if (channels.length > 0) {
    // The plus keeps SQLite on the index by time, so that rows come in order without a sort.
    conditions.push(`+channel IN (${channels.map(() => '?').join(', ')})`);
    values.push(...channels);
  }
  return { sql: conditions.join(' AND ') || 'TRUE', values };
}
