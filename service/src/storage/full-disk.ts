import { setTimeout as delay } from 'node:timers/promises';

/** Failures further apart are not of one and the same full disk. */
const APART_MS = 60_000;
const RETRY_MS = 2000;

/** What the parts do when the disk is full: they say so once, and go on when there is room again. */
export class FullDisk {
  #lastFailure = Number.NEGATIVE_INFINITY;

  /** Whether work failed for want of room. */
  isReasonOf(error: unknown): boolean {
    // Errors out of threads have lost all but their text.
    if (!/\b(ENOSPC|EDQUOT)\b|database or disk is full/.test(String(error))) return false;
    if (performance.now() - this.#lastFailure > APART_MS) {
      console.error('The disk is full. What needs room is refused or waits until there is some.');
    }
    this.#lastFailure = performance.now();
    return true;
  }

  /** Until it is worth trying again; rejects when there is no use in waiting any longer. */
  pause(signal: AbortSignal): Promise<void> {
    return delay(RETRY_MS, undefined, { signal });
  }
}
