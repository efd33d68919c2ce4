import { backoffDelayMs } from '../../../core/async/retry.ts';
import type { FailedJob, PostponedJob } from './job-result.ts';

const MAX_FAILURES = 3;
const FAILURE_DELAY = { initialDelayMs: 1000, maxDelayMs: 10_000 };
/** For files that are shown as failed. The cause may have passed, such as a full storage or a lock. */
const FAILED_FILE_DELAY = { initialDelayMs: 60_000, maxDelayMs: 3_600_000 };
/** What keeps a file busy often passes within minutes, and trying costs next to nothing. */
const BUSY_FILE_DELAY = { initialDelayMs: 10_000, maxDelayMs: 300_000 };
/** Jobs resume within a minute after an outage, however long it was. */
const OUTAGE_DELAY = { initialDelayMs: 1000, maxDelayMs: 60_000 };
const MAX_CHANGES = 10;
/** After about a minute. The file may have changed only once, but the last scan does not know it yet. */
const CHANGES_BEFORE_RESCAN = 8;
const CHANGE_DELAY = { initialDelayMs: 500, maxDelayMs: 60_000 };

/** How often a file's jobs have failed in a row, by kind of failure. */
export interface Setbacks {
  failures: number;
  outages: number;
  /** Attempts for which the file was no longer as the latest scan had found it. */
  changes: number;
  /** Scans whose findings did not hold until the file had been read and sent. */
  outdatedScans: number;
}

export const NO_SETBACKS: Readonly<Setbacks> = { failures: 0, outages: 0, changes: 0, outdatedScans: 0 };

/** What still counts once a scan has found another content: that the file never rests. */
export function afterScan({ outdatedScans }: Readonly<Setbacks>): Setbacks {
  return { ...NO_SETBACKS, outdatedScans };
}

/** Whether the file changes from one scan to the next, all the time. */
export function neverRests({ outdatedScans }: Readonly<Setbacks>): boolean {
  return outdatedScans >= MAX_CHANGES;
}

export interface FileFailure extends Pick<FailedJob, 'errorKey' | 'errorParams' | 'cause'> {
  /** Why the file was postponed again and again. */
  reason?: PostponedJob['reason'];
}

export interface Verdict {
  setbacks: Setbacks;
  retryAfterMs: number;
  /** From now on the file counts as failed, until one of its further attempts succeeds. */
  failure?: FileFailure;
}

/** Decides when a file is tried again, and whether it is shown as failed until then. Outages never count. */
export function judgeSetback(before: Readonly<Setbacks>, result: FailedJob | PostponedJob): Verdict {
  if (result.tag === 'FileChanged') return judgeChange(before, result);
  if (result.isTransient) {
    const setbacks = { ...before, outages: before.outages + 1 };
    return { setbacks, retryAfterMs: backoffDelayMs(before.outages, OUTAGE_DELAY) };
  }
  const setbacks = { ...before, failures: before.failures + 1 };
  if (setbacks.failures >= MAX_FAILURES) {
    const { errorKey, errorParams, cause } = result;
    const delay = result.isBusy ? BUSY_FILE_DELAY : FAILED_FILE_DELAY;
    const retryAfterMs = backoffDelayMs(setbacks.failures - MAX_FAILURES, delay);
    return { setbacks, retryAfterMs, failure: { errorKey, errorParams, cause } };
  }
  return { setbacks, retryAfterMs: backoffDelayMs(before.failures, FAILURE_DELAY) };
}

/** Whether the last scan no longer matches the file. */
export function isOutdated({ changes }: Readonly<Setbacks>, result: FailedJob | PostponedJob): boolean {
  if (result.tag === 'Failed') return result.isGone === true;
  return result.reason === 'changed' && changes + 1 >= CHANGES_BEFORE_RESCAN;
}

function judgeChange(before: Readonly<Setbacks>, { reason, retryDelayMs = 0 }: PostponedJob): Verdict {
  const changes = before.changes + 1;
  const isNewlyOutdated = reason === 'changed' && before.changes === 0;
  const outdatedScans = before.outdatedScans + Number(isNewlyOutdated);
  const setbacks = { ...before, changes, outdatedScans };
  const count = Math.max(changes, outdatedScans);
  if (count >= MAX_CHANGES) {
    const errorKey = reason === 'exclusive' ? 'TicketExclusiveRetryExhausted' : 'FileChangedRetryExhausted';
    const retryAfterMs = backoffDelayMs(count - MAX_CHANGES, FAILED_FILE_DELAY);
    const failure = { errorKey, errorParams: { attempts: MAX_CHANGES }, reason };
    return { setbacks, retryAfterMs: Math.max(retryDelayMs, retryAfterMs), failure };
  }
  return { setbacks, retryAfterMs: Math.max(retryDelayMs, backoffDelayMs(before.changes, CHANGE_DELAY)) };
}
