export type FlushReason = 'debounce' | 'max_wait' | 'full';

export interface FlushPace {
  /** How long no news may come before the batch is sent. */
  debounceMs: number;
  /** The longest that an item waits in a batch. */
  maxWaitMs: number;
  /** A batch of this size is sent at once. */
  maxCount?: number;
}

/** Debounces a flush, with a maximum wait and a maximum batch size. */
export class DebouncedFlush {
  readonly #pace: FlushPace;
  readonly #flush: (reason: FlushReason) => void;
  #timer: NodeJS.Timeout | undefined;
  #firstAt = 0;
  #lastAt = 0;
  #count = 0;

  constructor(pace: FlushPace, flush: (reason: FlushReason) => void) {
    this.#pace = pace;
    this.#flush = flush;
  }

  /** Counts one more item. It is cheap enough to be called for every file. */
  schedule(): void {
    this.#lastAt = performance.now();
    this.#count++;
    if (this.#count === this.#pace.maxCount) {
      this.cancel();
      this.#flush('full');
      return;
    }
    if (this.#timer) return;
    this.#firstAt = this.#lastAt;
    this.#wait(Math.min(this.#pace.debounceMs, this.#pace.maxWaitMs));
  }

  cancel(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#count = 0;
  }

  #wait(delayMs: number): void {
    this.#timer = setTimeout(() => {
      const silentAt = this.#lastAt + this.#pace.debounceMs;
      const latestAt = this.#firstAt + this.#pace.maxWaitMs;
      const remainingMs = Math.min(silentAt, latestAt) - performance.now();
      if (remainingMs > 0) {
        this.#wait(remainingMs);
        return;
      }
      this.cancel();
      this.#flush(silentAt <= latestAt ? 'debounce' : 'max_wait');
    }, delayMs).unref();
  }
}
