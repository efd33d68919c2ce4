/**
 * Moves the focus, say, once the current event has been handled, but before the next key: on a busy machine that may
 * already be waiting, and would go to the wrong field. Returns a function that cancels the work.
 */
export function beforeNextKey(work: () => void): () => void {
  const keys = new AbortController();
  const start = () => {
    stop();
    work();
  };
  const timer = setTimeout(start);
  const stop = () => {
    clearTimeout(timer);
    keys.abort();
  };
  window.addEventListener('keydown', start, { capture: true, signal: keys.signal });
  return stop;
}
