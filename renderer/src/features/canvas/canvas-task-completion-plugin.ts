/*
 * Decides whether a finished task concerns the canvas in the active panel, and if so synchronizes
 * that canvas under the title of its panel.
 */
import { pageStore } from '#renderer/shared/page-store.ts';
import type { Task } from '#shared/service-api/runs.ts';
import { activeCanvasConversationIdAtom, activeCanvasIdAtom, activeCanvasMetaAtom } from './canvases.ts';
import { openCanvases } from './open-canvases.ts';

/** Loads the open canvas again after a background task has revised it. */
export class CanvasTaskCompletionPlugin {
  async onTaskCompleted({ conversationId, task }: { conversationId: string; task: Task }): Promise<void> {
    const { kind, canvas_id: canvasId } = task;
    // The null check also narrows `canvasId` to a number for the call below, since TypeScript
    // follows a condition that is kept in a constant.
    const isOpen =
      canvasId !== null &&
      canvasId === pageStore.get(activeCanvasIdAtom) &&
      conversationId === pageStore.get(activeCanvasConversationIdAtom);
    if (kind !== 'canvas_revision' || !isOpen) return;
    const title = pageStore.get(activeCanvasMetaAtom)?.title ?? '';
    await openCanvases()?.syncCanvas({ conversationId, canvasId, title });
  }
}
