import { handleResizeWindow, reconcileLayout } from '#renderer/features/layout/layout.ts';

const RESIZE_END_MS = 1000;

export function watchWindowFocusAndResize(): () => void {
  // A window is made large only after its page has begun to load.
  handleResizeWindow();
  let resizeEnd: ReturnType<typeof setTimeout> | undefined;
  const listeners = new AbortController();
  const { signal } = listeners;
  window.addEventListener('focus', () => void window.torvan.updater.checkAndShowUpdateIfNeeded(), { signal });
  window.addEventListener(
    'resize',
    () => {
      handleResizeWindow();
      clearTimeout(resizeEnd);
      resizeEnd = setTimeout(reconcileLayout, RESIZE_END_MS);
    },
    { signal },
  );
  return () => {
    listeners.abort();
    clearTimeout(resizeEnd);
  };
}
