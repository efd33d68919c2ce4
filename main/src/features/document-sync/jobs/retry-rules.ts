import { growingDelayMs } from '../../../core/async/retry.ts';
import type { FailedJob, PostponedJob } from './job-result.ts';

const MAX_FAILURES = 3;
const FAILURE_DELAY = { initialDelayMs: 1000, maxDelayMs: 10_000 };
/** However long the service is out of reach: within a minute of its return all goes on. */
const OUTAGE_DELAY = { initialDelayMs: 1000, maxDelayMs: 60_000 };
const MAX_CHANGES = 10;
/** That is after a minute. The file may have changed only once, but since it was scanned. */
const CHANGES_BEFORE_LOOK = 8;
const CHANGE_DELAY = { initialDelayMs: 500, maxDelayMs: 60_000 };

/** How often a file's jobs have come to nothing since it was last well. */
export interface Setbacks {
  failures: number;
  outages: number;
  changes: number;
}

export const NO_SETBACKS: Readonly<Setbacks> = { failures: 0, outages: 0, changes: 0 };

export interface FinalFailure extends Pick<FailedJob, 'errorKey' | 'errorParams' | 'cause'> {
  /** Why the file was never ready, for one that was put off again and again. */
  reason?: PostponedJob['reason'];
}

export type Verdict =
  { setbacks: Setbacks; retryAfterMs: number; failure?: undefined } | { failure: FinalFailure };

/** Whether a file is tried again. Only what lies with the file itself can be final. */
export function judgeSetback(before: Readonly<Setbacks>, result: FailedJob | PostponedJob): Verdict {
  if (result.tag === 'FileChanged') return judgeChange(before, result);
  if (result.isPassing) {
    const setbacks = { ...before, outages: before.outages + 1 };
    return { setbacks, retryAfterMs: growingDelayMs(before.outages, OUTAGE_DELAY) };
  }
  const setbacks = { ...before, failures: before.failures + 1 };
  if (setbacks.failures === MAX_FAILURES) {
    const { errorKey, errorParams, cause } = result;
    return { failure: { errorKey, errorParams, cause } };
  }
  return { setbacks, retryAfterMs: growingDelayMs(before.failures, FAILURE_DELAY) };
}

/** Whether it takes another look at the folder to know how the file is. */
export function isOutdated({ changes }: Readonly<Setbacks>, result: FailedJob | PostponedJob): boolean {
  if (result.tag === 'Failed') return result.isGone === true;
  return result.reason === 'changed' && changes + 1 === CHANGES_BEFORE_LOOK;
}

function judgeChange(before: Readonly<Setbacks>, { reason, retryDelayMs = 0 }: PostponedJob): Verdict {
  const setbacks = { ...before, changes: before.changes + 1 };
  if (setbacks.changes === MAX_CHANGES) {
    const errorKey = reason === 'exclusive' ? 'TicketExclusiveRetryExhausted' : 'FileChangedRetryExhausted';
    return { failure: { errorKey, errorParams: { attempts: MAX_CHANGES }, reason } };
  }
  return { setbacks, retryAfterMs: Math.max(retryDelayMs, growingDelayMs(before.changes, CHANGE_DELAY)) };
}
