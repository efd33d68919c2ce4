import { pause } from './pause.ts';

export interface TokenBucketOptions {
  /** How many may pass at once after a rest. */
  capacity: number;
  /** The time after which one more may pass. */
  refillMs: number;
}

/** Spaces calls out, in the order in which they came. */
export class TokenBucket {
  readonly #options: TokenBucketOptions;
  /** When the bucket will be full again, with everybody counted who was told a time. */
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
