/** Hears of turning the wheel with Ctrl or ⌘, which is also how a pinch arrives. Answers how to stop. */
export function listenToWheelZoom(target: EventTarget, zoomBy: (factor: number) => void): () => void {
  const zoom = (event: Event) => {
    const { ctrlKey, metaKey, deltaY } = event as WheelEvent;
    if (!ctrlKey && !metaKey) return;
    event.preventDefault();
    zoomBy(Math.exp(-Math.max(-50, Math.min(50, deltaY)) / 200));
  };
  target.addEventListener('wheel', zoom, { passive: false });
  return () => target.removeEventListener('wheel', zoom);
}
