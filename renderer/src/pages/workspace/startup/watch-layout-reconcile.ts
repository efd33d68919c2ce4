import { reconcileLayout, rightSidebarStateAtom } from '#renderer/features/page-values/layout.ts';
import { pageStore } from '#renderer/features/page-values/page-store.ts';
import { hasNoPanelsAtom } from '#renderer/features/page-values/panels.ts';

export function watchLayoutReconcile(): () => void {
  reconcileLayout();
  const stops = [rightSidebarStateAtom, hasNoPanelsAtom].map((value) =>
    pageStore.sub(value, reconcileLayout),
  );
  return () => stops.forEach((stop) => void stop());
}
