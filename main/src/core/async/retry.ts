import { pause } from './pause.ts';

export interface GrowingDelay {
  initialDelayMs: number;
  maxDelayMs: number;
}

export interface RetryOptions extends GrowingDelay {
  maxRetries: number;
  /** The share by which each wait may be shorter or longer, so that many callers don't return together. */
  jitter?: number;
  isRetryable(error: unknown): boolean;
  signal?: AbortSignal;
}

/** Tries again after ever longer waits while the failure may pass; gives the last one otherwise. */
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
    await pause(growingDelayMs(retries, delay) * spread, signal);
  }
}

/** The wait after so many failures, the first being 0: it doubles up to its limit. */
export function growingDelayMs(failures: number, { initialDelayMs, maxDelayMs }: GrowingDelay): number {
  return Math.min(initialDelayMs * 2 ** failures, maxDelayMs);
}
