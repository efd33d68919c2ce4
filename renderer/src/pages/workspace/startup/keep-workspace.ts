import { z } from 'zod';
import { columnSettingsAtom } from '#renderer/features/page-values/layout.ts';
import { pageStore } from '#renderer/features/page-values/page-store.ts';
import {
  allPanelsAtom,
  hasNoPanelsAtom,
  type Panels,
  restorePanels,
  withoutPanel,
} from '#renderer/features/page-values/panels.ts';
import { projectIdAtom, projectPathAtom } from '#renderer/features/page-values/project.ts';
import { keepLocally } from '#renderer/shared/keep-locally.ts';
import { awaitFiles } from '../panels/close-unknown-files.ts';

const paneSchema = z.object({ panelIds: z.array(z.string()), activePanelId: z.string().nullable() });

/** Panels that can be shown again by nothing but their record. */
const panelSchema = z.object({
  id: z.string(),
  type: z.enum(['file', 'scheduled-jobs', 'artifact-preview']),
  label: z.string(),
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
  panels: z.array(panelSchema),
  main: paneSchema,
  sub: paneSchema,
  focusedPane: z.enum(['main', 'sub']),
});

/** People find a folder's tabs and columns as they left them. */
export function keepWorkspaceOfFolder(): () => void {
  /** Until the workspace of a folder is back, nothing of it is written down. */
  let keptPath: string | null = null;

  const restoreOnceOpen = () => {
    keptPath = pageStore.get(projectIdAtom) === null ? null : pageStore.get(projectPathAtom);
    if (keptPath !== null) restore(keptPath);
  };
  const keep = () => {
    if (keptPath !== null) write(keptPath);
  };
  const stops = [
    pageStore.sub(projectPathAtom, () => {
      keptPath = null;
    }),
    pageStore.sub(projectIdAtom, restoreOnceOpen),
    pageStore.sub(allPanelsAtom, keep),
    pageStore.sub(columnSettingsAtom, keep),
  ];
  return () => stops.forEach((stop) => void stop());
}

function write(path: string): void {
  const { panelMap, ...panes } = [...pageStore.get(allPanelsAtom).panelMap.values()]
    .filter((panel) => !panelSchema.safeParse(panel).success)
    .reduce((panels, { id }) => withoutPanel(panels, id), pageStore.get(allPanelsAtom));
  const workspace = { columns: pageStore.get(columnSettingsAtom), panels: [...panelMap.values()], ...panes };
  keepLocally(keyOf(path), JSON.stringify(workspace));
}

function restore(path: string): void {
  const workspace = read(path);
  if (!workspace) return;
  const { columns, panels, ...panes } = workspace;
  pageStore.set(columnSettingsAtom, columns);
  // Whatever has been opened meanwhile is what its user wants to see.
  if (!pageStore.get(hasNoPanelsAtom)) return;
  awaitFiles(panels.flatMap(({ filePath }) => filePath ?? []));
  restorePanels({ panelMap: new Map(panels.map((panel) => [panel.id, panel])), ...panes } as Panels);
}

function read(path: string) {
  try {
    return workspaceSchema.parse(JSON.parse(localStorage.getItem(keyOf(path)) ?? 'null'));
  } catch {
    return undefined;
  }
}

function keyOf(path: string): string {
  return `workspace:${path}`;
}
