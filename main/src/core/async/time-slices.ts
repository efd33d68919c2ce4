import { setImmediate } from 'node:timers/promises';

const SLICE_MS = 8;

/**
 * Divides long work of the main thread: `if (slices.isOver) await slices.next()` within its loop lets
 * whatever else waits have its turn.
 */
export class TimeSlices {
  #endsAt = performance.now() + SLICE_MS;

  get isOver(): boolean {
    return performance.now() >= this.#endsAt;
  }

  async next(): Promise<void> {
    await setImmediate();
    this.#endsAt = performance.now() + SLICE_MS;
  }
}
