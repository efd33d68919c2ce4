/** A timer that is set to more ends at once. */
export const LONGEST_TIMER_MS = 2 ** 31 - 1;

/** Waits without keeping the process alive; fails with the signal's reason when that comes first. */
export function pause(milliseconds: number, signal?: AbortSignal): Promise<void> {
  if (signal?.aborted) return Promise.reject(signal.reason);
  return new Promise((resolve, reject) => {
    const cancel = () => {
      clearTimeout(timer);
      reject(signal?.reason);
    };
    const timer = setTimeout(
      () => {
        signal?.removeEventListener('abort', cancel);
        resolve();
      },
      Math.min(milliseconds, LONGEST_TIMER_MS),
    ).unref();
    signal?.addEventListener('abort', cancel, { once: true });
  });
}
