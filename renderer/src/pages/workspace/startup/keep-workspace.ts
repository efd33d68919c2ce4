import { z } from 'zod';
import { columnSettingsAtom } from '#renderer/features/layout/layout.ts';
import { awaitFiles } from '#renderer/features/panels/close-unknown-files.ts';
import {
  allPanelsAtom,
  hasNoPanelsAtom,
  restorePanels,
  withoutPanel,
} from '#renderer/features/panels/panels.ts';
import { projectIdAtom, projectPathAtom } from '#renderer/features/project/project.ts';
import { keepLocally } from '#renderer/shared/keep-locally.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { setSplitRatio, splitRatioAtom } from '../main/split-ratio.ts';

const paneSchema = z.object({ panelIds: z.array(z.string()), activePanelId: z.string().nullable() });

/** Panels that can be shown again by nothing but their record. */
const panelSchema = z.object({
  id: z.string(),
  type: z.enum(['file', 'scheduled-jobs', 'artifact-preview']),
  label: z.string().optional(),
  filePath: z.string().optional(),
  conversationId: z.string().nullish(),
  artifactId: z.string().optional(),
  filename: z.string().optional(),
  rootArtifactId: z.string().optional(),
  versionNumber: z.number().optional(),
});

const workspaceSchema = z.object({
  columns: z.object({
    isSidebarOpen: z.boolean(),
    sidebarWidth: z.number(),
    isChatOpen: z.boolean(),
    chatWidth: z.number(),
  }),
  splitRatio: z.number(),
  panels: z.array(panelSchema),
  main: paneSchema,
  sub: paneSchema,
  focusedPane: z.enum(['main', 'sub']),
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
  const { panelMap, ...panes } = [...pageStore.get(allPanelsAtom).panelMap.values()]
    .filter((panel) => !panelSchema.safeParse(panel).success)
    .reduce((panels, { id }) => withoutPanel(panels, id), pageStore.get(allPanelsAtom));
  const workspace = {
    columns: pageStore.get(columnSettingsAtom),
    splitRatio: pageStore.get(splitRatioAtom),
    panels: [...panelMap.values()].map((panel) => panelSchema.parse(panel)),
    ...panes,
  };
  keepLocally(keyOf(projectId), JSON.stringify(workspace));
}

function restore(projectId: number): void {
  const workspace = read(projectId);
  if (!workspace) return;
  const { columns, splitRatio, panels, ...panes } = workspace;
  pageStore.set(columnSettingsAtom, columns);
  setSplitRatio(splitRatio);
  // Whatever has been opened meanwhile is what its user wants to see.
  if (!pageStore.get(hasNoPanelsAtom)) return;
  awaitFiles(panels.flatMap(({ filePath }) => filePath ?? []));
  restorePanels({ panelMap: new Map(panels.map((panel) => [panel.id, panel])), ...panes });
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
