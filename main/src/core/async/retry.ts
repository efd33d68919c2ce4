import { pause } from './pause.ts';

export interface Backoff {
  initialDelayMs: number;
  maxDelayMs: number;
}

export interface RetryOptions extends Backoff {
  maxRetries: number;
  /** Fraction by which each delay is randomly varied, so that clients don't all retry at the same moment. */
  jitter?: number;
  isRetryable(error: unknown): boolean;
  signal?: AbortSignal;
}

/** Retries with exponential backoff while the error is transient; throws the last error otherwise. */
export async function retry<Result>(
  attempt: () => Promise<Result>,
  { maxRetries, jitter = 0, isRetryable, signal, ...delay }: RetryOptions,
): Promise<Result> {
  for (let retries = 0; ; retries++) {
    try {
      return await attempt();
    } catch (error) {
      if (retries === maxRetries || signal?.aborted || !isRetryable(error)) throw error;
    }
    const spread = 1 + jitter * (2 * Math.random() - 1);
    await pause(backoffDelayMs(retries, delay) * spread, signal);
  }
}

/** Exponential backoff: the delay after this many failures, counted from 0, up to the maximum. */
export function backoffDelayMs(failures: number, { initialDelayMs, maxDelayMs }: Backoff): number {
  return Math.min(initialDelayMs * 2 ** failures, maxDelayMs);
}
