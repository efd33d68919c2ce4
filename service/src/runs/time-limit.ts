const TICK_MS = 1000;

interface LimitOptions {
  seconds: number;
  /** Whether the work stands still because its user is asked something. */
  isPaused(): boolean;
}

/** Ends work that takes too long, not counting the time in which its user decides. */
export class TimeLimit implements Disposable {
  readonly #passed = new AbortController();
  readonly #timer: NodeJS.Timeout;

  constructor({ seconds, isPaused }: LimitOptions) {
    let leftMs = seconds * 1000;
    const tickMs = Math.min(TICK_MS, leftMs);
    this.#timer = setInterval(() => {
      if (!isPaused()) leftMs -= tickMs;
      if (leftMs <= 0) this.#passed.abort();
    }, tickMs);
  }

  /** Aborted once the time is up. */
  get signal(): AbortSignal {
    return this.#passed.signal;
  }

  [Symbol.dispose](): void {
    clearInterval(this.#timer);
  }
}
