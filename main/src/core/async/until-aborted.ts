/**
 * Settles like the work, or rejects with the signal's reason once it aborts. The work itself is not
 * cancelled.
 */
export async function untilAborted<Result>(work: Promise<Result>, signal?: AbortSignal): Promise<Result> {
  if (!signal) return work;
  const { promise: abortion, reject } = Promise.withResolvers<never>();
  const abort = () => reject(signal.reason);
  if (signal.aborted) abort();
  signal.addEventListener('abort', abort, { once: true });
  try {
    return await Promise.race([abortion, work]);
  } finally {
    signal.removeEventListener('abort', abort);
  }
}
