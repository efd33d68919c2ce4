import i18next from 'i18next';
import { toast } from 'sonner';
import {
  handleResizeWindow,
  reconcileLayout,
  rightSidebarStateAtom,
} from '#renderer/features/layout/layout.ts';
import { hasNoPanelsAtom } from '#renderer/features/panels/panels.ts';
import { projectNameAtom } from '#renderer/features/project/project.ts';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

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

export function watchLayoutReconcile(): () => void {
  reconcileLayout();
  const stops = [rightSidebarStateAtom, hasNoPanelsAtom].map((value) =>
    pageStore.sub(value, reconcileLayout),
  );
  return joinStops(stops);
}

/** Until the first folder the title is the product's name. */
export function watchWindowTitle(): () => void {
  const show = () => {
    document.title = pageStore.get(projectNameAtom) ?? i18next.t('common:emptyProject');
  };
  if (pageStore.get(projectNameAtom) !== null) show();
  return pageStore.sub(projectNameAtom, show);
}

/** What was downloaded opens by itself; of a download that broke off nobody would hear. */
export const watchDownloads = () =>
  window.torvan.app.setListener('downloadEnded', (_url, end) => {
    if (end === 'interrupted') toast.error(i18next.t('errors:downloadBroken'));
    if (end === 'diskFull') toast.error(i18next.t('errors:diskFull'));
  });
