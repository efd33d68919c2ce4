import { z } from 'zod';
import { columnSettingsAtom } from '#renderer/features/layout/layout.ts';
import { allPanelsAtom, hasNoPanelsAtom } from '#renderer/features/panels/panels.ts';
import { panelsToStore, restorePanels, storedPanelsSchema } from '#renderer/features/panels/stored-panels.ts';
import { projectIdAtom, projectPathAtom } from '#renderer/features/project/project.ts';
import { keepLocally } from '#renderer/shared/keep-locally.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { setSplitRatio, splitRatioAtom } from '../main/split-ratio.ts';

const workspaceSchema = z.object({
  columns: z.object({
    isSidebarOpen: z.boolean(),
    sidebarWidth: z.number(),
    isChatOpen: z.boolean(),
    chatWidth: z.number(),
  }),
  splitRatio: z.number(),
  ...storedPanelsSchema.shape,
});

/** People find a folder's tabs and columns as they left them; the folder is another project for each of them. */
export function keepWorkspaceOfFolder(): () => void {
  /** Until the workspace of a folder is back, nothing of it is written down. */
  let keptId: number | null = null;

  const restoreOnceOpen = () => {
    const projectId = pageStore.get(projectIdAtom);
    if (projectId === null) return;
    restore(projectId);
    keptId = projectId;
  };
  const keep = () => {
    if (keptId !== null) write(keptId);
  };
  const stops = [
    pageStore.sub(projectPathAtom, () => {
      keptId = null;
    }),
    pageStore.sub(projectIdAtom, restoreOnceOpen),
    pageStore.sub(allPanelsAtom, keep),
    pageStore.sub(columnSettingsAtom, keep),
    pageStore.sub(splitRatioAtom, keep),
  ];
  return () => stops.forEach((stop) => void stop());
}

function write(projectId: number): void {
  const workspace = {
    columns: pageStore.get(columnSettingsAtom),
    splitRatio: pageStore.get(splitRatioAtom),
    ...panelsToStore(),
  };
  keepLocally(keyOf(projectId), JSON.stringify(workspace));
}

function restore(projectId: number): void {
  const workspace = read(projectId);
  if (!workspace) return;
  const { columns, splitRatio, ...panels } = workspace;
  pageStore.set(columnSettingsAtom, columns);
  setSplitRatio(splitRatio);
  // Whatever has been opened meanwhile is what its user wants to see.
  if (pageStore.get(hasNoPanelsAtom)) restorePanels(panels);
}

function read(projectId: number) {
  try {
    return workspaceSchema.parse(JSON.parse(localStorage.getItem(keyOf(projectId)) ?? 'null'));
  } catch {
    return undefined;
  }
}

function keyOf(projectId: number): string {
  return `workspace:${projectId}`;
}
