/**
 * Makes one function of several that each end something. It calls all of them once, the last one first, and throws only
 * then what any of them has thrown.
 */
export function joinStops(stops: Iterable<() => unknown>): () => void {
  const stack = new DisposableStack();
  for (const stop of stops) stack.defer(() => void stop());
  return () => stack.dispose();
}
