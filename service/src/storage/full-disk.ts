import { setTimeout as delay } from 'node:timers/promises';
import { areaLog } from '#shared/log/area-log.ts';

const log = areaLog('STORAGE');

/** Errors further apart than this are logged as separate incidents. */
const APART_MS = 60_000;
const RETRY_MS = 2000;

/**
 * Coordinates all parts of the service while the disk is full: the problem is logged once, and work resumes
 * when there is space again.
 */
export class FullDisk {
  #lastFailure = Number.NEGATIVE_INFINITY;

  /** Whether the error was caused by a full disk. */
  isReasonOf(error: unknown): boolean {
    // Errors from worker threads only keep their message.
    if (!/\b(ENOSPC|EDQUOT)\b|database or disk is full/.test(String(error))) return false;
    if (performance.now() - this.#lastFailure > APART_MS) {
      log.error('The disk is full. What needs room is refused or waits until there is some.');
    }
    this.#lastFailure = performance.now();
    return true;
  }

  /** Waits until a retry makes sense; rejects when aborted. */
  pause(signal: AbortSignal): Promise<void> {
    return delay(RETRY_MS, undefined, { signal });
  }
}
