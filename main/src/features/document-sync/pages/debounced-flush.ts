export type FlushReason = 'debounce' | 'max_wait' | 'full';

export interface FlushPace {
  /** The silence after which what has come is passed on. */
  debounceMs: number;
  /** The longest that anything waits. */
  maxWaitMs: number;
  /** So many go at once, however little time has passed. */
  maxCount: number;
}

/** Passes on in one go what comes in bursts. */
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

  /** To be called for every file that has news; the timer stays as it is. */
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
