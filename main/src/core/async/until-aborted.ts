/** The outcome of the work, or the signal's reason as soon as that comes first. The work itself goes on. */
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
