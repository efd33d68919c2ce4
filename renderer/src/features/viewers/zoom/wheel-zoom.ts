/**
 * Hears of turning the wheel with Ctrl or ⌘, which is also how a pinch arrives, and where the pointer is then. Answers
 * how to stop.
 */
export function listenToWheelZoom(
  target: EventTarget,
  zoomBy: (factor: number, pointer: { clientX: number; clientY: number }) => void,
): () => void {
  const zoom = (event: Event) => {
    const { ctrlKey, metaKey, deltaY, clientX, clientY } = event as WheelEvent;
    if (!ctrlKey && !metaKey) return;
    event.preventDefault();
    zoomBy(Math.exp(-Math.max(-50, Math.min(50, deltaY)) / 200), { clientX, clientY });
  };
  target.addEventListener('wheel', zoom, { passive: false });
  return () => target.removeEventListener('wheel', zoom);
}
