import { pause } from './pause.ts';

export interface TokenBucketOptions {
  /** How many calls may go out at once after a pause. */
  capacity: number;
  /** How long it takes to regain one call. */
  refillMs: number;
}

/** Rate limiter: callers proceed in the order in which they came. */
export class TokenBucket {
  readonly #options: TokenBucketOptions;
  /** When the bucket will be full again, including the calls that were already given a time. */
  #fullAt = 0;

  constructor(options: TokenBucketOptions) {
    this.#options = options;
  }

  async take(signal?: AbortSignal): Promise<void> {
    const { capacity, refillMs } = this.#options;
    const now = performance.now();
    this.#fullAt = Math.max(this.#fullAt, now) + refillMs;
    const waitMs = this.#fullAt - now - capacity * refillMs;
    if (waitMs > 0) await pause(waitMs, signal);
  }
}
