import { reconcileLayout, rightSidebarStateAtom } from '#renderer/features/layout/layout.ts';
import { hasNoPanelsAtom } from '#renderer/features/panels/panels.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

export function watchLayoutReconcile(): () => void {
  reconcileLayout();
  const stops = [rightSidebarStateAtom, hasNoPanelsAtom].map((value) =>
    pageStore.sub(value, reconcileLayout),
  );
  return () => stops.forEach((stop) => void stop());
}
