/**
 * Listens to the wheel with Ctrl or ⌘, which also reports pinch gestures, with the position of the pointer. Returns
 * a function that stops it.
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
