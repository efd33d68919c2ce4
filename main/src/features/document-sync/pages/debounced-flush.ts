export type FlushReason = 'debounce' | 'max_wait';

export interface FlushPace {
  /** The silence after which what has come is passed on. */
  debounceMs: number;
  /** The longest that anything waits. */
  maxWaitMs: number;
}

/** Passes on in one go what comes in bursts. */
export class DebouncedFlush {
  readonly #pace: FlushPace;
  readonly #flush: (reason: FlushReason) => void;
  #timer: NodeJS.Timeout | undefined;
  #firstAt = 0;
  #lastAt = 0;

  constructor(pace: FlushPace, flush: (reason: FlushReason) => void) {
    this.#pace = pace;
    this.#flush = flush;
  }

  /** May be called for every file: the timer stays as it is. */
  schedule(): void {
    this.#lastAt = performance.now();
    if (this.#timer) return;
    this.#firstAt = this.#lastAt;
    this.#wait(Math.min(this.#pace.debounceMs, this.#pace.maxWaitMs));
  }

  cancel(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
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
      this.#timer = undefined;
      this.#flush(silentAt <= latestAt ? 'debounce' : 'max_wait');
    }, delayMs).unref();
  }
}
