/** How many pages a key turns. */
export const pageSteps: Record<string, number> = {
  ArrowRight: 1,
  ArrowDown: 1,
  PageDown: 1,
  ' ': 1,
  ArrowLeft: -1,
  ArrowUp: -1,
  PageUp: -1,
};

/** Turns pages by the scroll keys at the end of a page. Returns a function that stops it. */
export function listenToPageKeys(container: HTMLElement, turn: (pages: number) => boolean): () => void {
  const listen = (event: KeyboardEvent) => {
    const step = pageSteps[event.key];
    const hasModifier = event.ctrlKey || event.metaKey || event.altKey || event.shiftKey;
    if (!step || hasModifier || document.fullscreenElement || canScroll(container, event.key, step)) return;
    if (turn(step)) event.preventDefault();
  };
  container.addEventListener('keydown', listen);
  return () => container.removeEventListener('keydown', listen);
}

function canScroll(container: HTMLElement, key: string, step: number): boolean {
  const { scrollLeft, scrollTop, clientWidth, clientHeight, scrollWidth, scrollHeight } = container;
  const [position, end] = /Left|Right/.test(key)
    ? [scrollLeft, scrollWidth - clientWidth]
    : [scrollTop, scrollHeight - clientHeight];
  return step > 0 ? position < end - 1 : position > 1;
}
