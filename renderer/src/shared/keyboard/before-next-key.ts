/**
 * Does the work in a task of its own, but not later than the next key arrives: it is to find the focus where people
 * expect it, also on a busy machine where it comes right after the last one. Answers how to do without.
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
