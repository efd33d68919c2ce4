import { z } from 'zod';
import { composers, moveTyped } from '#renderer/features/composer/composer.ts';
import { columnSettingsAtom } from '#renderer/features/layout/layout.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { allPanelsAtom, hasNoPanelsAtom } from '#renderer/features/panels/panels.ts';
import { panelsToStore, restorePanels, storedPanelsSchema } from '#renderer/features/panels/stored-panels.ts';
import { projectIdAtom, projectPathAtom } from '#renderer/features/project/project.ts';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { keepLocally, readLocally } from '#renderer/shared/storage/keep-locally.ts';
import { storedRecord } from '#renderer/shared/storage/stored-record.ts';
import { setSplitRatio, splitRatioAtom } from '../main/split-ratio.ts';

const workspaceRecord = storedRecord({
  schema: z.object({
    columns: z.object({
      isSidebarOpen: z.boolean(),
      sidebarWidth: z.number(),
      isChatOpen: z.boolean(),
      chatWidth: z.number(),
    }),
    splitRatio: z.number(),
    conversationId: z.string().nullable(),
    ...storedPanelsSchema.shape,
  }),
  upgrades: [(workspace) => ({ ...workspace, conversationId: null })],
});

/**
 * People find a folder's tabs, columns and conversation as they left them; the folder is another project for each of
 * them.
 */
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
    pageStore.sub(viewingChatIdAtom, keep),
  ];
  return joinStops(stops);
}

function write(projectId: number): void {
  const workspace = {
    columns: pageStore.get(columnSettingsAtom),
    splitRatio: pageStore.get(splitRatioAtom),
    conversationId: pageStore.get(viewingChatIdAtom),
    ...panelsToStore(),
  };
  keepLocally(keyOf(projectId), workspaceRecord.toText(workspace));
}

function restore(projectId: number): void {
  const workspace = workspaceRecord.fromText(readLocally(keyOf(projectId)));
  if (!workspace) return;
  const { columns, splitRatio, conversationId, ...panels } = workspace;
  pageStore.set(columnSettingsAtom, columns);
  setSplitRatio(splitRatio);
  // Whatever has been opened meanwhile is what its user wants to see.
  if (pageStore.get(hasNoPanelsAtom)) restorePanels(panels);
  pageStore.set(viewingChatIdAtom, (viewed) => viewed ?? conversationId);
  const hasTabs = !pageStore.get(hasNoPanelsAtom);
  // The home closes, and what was typed there would wait unseen.
  if (hasTabs || pageStore.get(viewingChatIdAtom) !== null) moveTyped(composers.home, composers.chatWindow);
  // Without tabs the page asks for a question, and its field takes the keyboard by itself.
  const isKeyboardFree = document.activeElement === document.body;
  if (isKeyboardFree && hasTabs) composers.chatWindow.requestFocusAtEnd();
}

function keyOf(projectId: number): string {
  return `workspace:${projectId}`;
}
