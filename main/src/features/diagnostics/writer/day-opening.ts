import { basename } from 'node:path';
import { summarizeError } from '#shared/diagnostics/errors.ts';
import { type DailyLogDb, openDailyLogDb } from '../store/daily-log-db.ts';
import { dailyDbPath, moveOversizedDbAside } from '../store/store-files.ts';
import type { LogServiceEvent } from './service-events.ts';

export interface DayOpening {
  /** Undefined if no store could be opened. */
  db: DailyLogDb | undefined;
  /** Events to log once a store is open. */
  notices: readonly Parameters<LogServiceEvent>[];
}

/** Opens the store of a day. A store that is too large or damaged is renamed first. */
export function openDayStore(dbDir: string, localDate: string, now: () => number): DayOpening {
  const dbPath = dailyDbPath(dbDir, localDate);
  const { oversized, moved, fileBytes, targetPath } = moveOversizedDbAside(dbPath, now(), {
    onlyIfOversized: true,
  });
  const opening = openOrReplace(dbPath, localDate, now);
  if (!opening.db || !oversized) return opening;
  const payload = {
    localDate,
    fileBytes,
    moved,
    ...(targetPath && { targetFileName: basename(targetPath) }),
  };
  return { db: opening.db, notices: [...opening.notices, ['warn', 'active_db_oversized', payload]] };
}

function openOrReplace(dbPath: string, localDate: string, now: () => number): DayOpening {
  try {
    return { db: openDailyLogDb({ dbPath, now }), notices: [] };
  } catch (firstError) {
    if (!moveOversizedDbAside(dbPath, now()).moved) return failedOpening(localDate, firstError);
    try {
      const db = openDailyLogDb({ dbPath, now });
      return {
        db,
        notices: [['warn', 'active_db_reopened', { localDate, error: summarizeError(firstError) }]],
      };
    } catch (error) {
      return failedOpening(localDate, error);
    }
  }
}

function failedOpening(localDate: string, error: unknown): DayOpening {
  const payload = { localDate, error: summarizeError(error) };
  return { db: undefined, notices: [['error', 'active_db_open_failed', payload]] };
}
