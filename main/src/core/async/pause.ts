/** Node.js fires timers with a longer delay immediately. */
export const MAX_TIMER_MS = 2 ** 31 - 1;

/** A timer that does not keep the process alive; rejects with the signal's reason when aborted. */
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
      Math.min(milliseconds, MAX_TIMER_MS),
    ).unref();
    signal?.addEventListener('abort', cancel, { once: true });
  });
}
