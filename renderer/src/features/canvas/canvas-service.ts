import { pageStore } from '#renderer/shared/page-store.ts';
import type { RunEvent } from '#shared/service-api/runs.ts';
import { hasCanvasesAtom } from './canvases.ts';

export interface CanvasEventResult {
  handled: boolean;
  /** The canvas that the event wrote. */
  canvasId?: number;
  /** The text to revise is no longer in the canvas. */
  outOfRange?: boolean;
  /** Set if the agent has replaced the text and the canvas has to be loaded from the service. */
  serverSyncRevisionMode?: string;
  /** Resolves when the revised canvas is loaded from the service, and rejects if that fails. */
  syncPromise?: Promise<unknown>;
}

/** The functions of the canvases that the chat uses. */
export interface CanvasEvents {
  handleStreamEvent(
    event: RunEvent,
    conversationId: string,
    options: { openPanelOnCanvasStart: boolean },
  ): CanvasEventResult;
  /** Called after each run. Reloads canvases that the agent had not finished writing. */
  recoverFromStreamAbort(conversationId: string): void;
  syncCanvas(canvas: { conversationId: string; canvasId: number; title: string }): Promise<unknown>;
  /** Closes the canvases of a deleted conversation. */
  forgetConversation(conversationId: string): void;
  /** Ends the editor of the active canvas. */
  clearCanvas(): void;
}

const none: CanvasEvents = {
  handleStreamEvent: () => ({ handled: false }),
  recoverFromStreamAbort: () => {},
  syncCanvas: async () => {},
  forgetConversation: () => {},
  clearCanvas: () => {},
};

let provided = none;

/** Called when the code of the canvases is loaded. Until then, the chat's calls do nothing. */
export function provideCanvasService(service: CanvasEvents): () => void {
  provided = service;
  pageStore.set(hasCanvasesAtom, true);
  return () => {
    if (provided !== service) return;
    provided = none;
    pageStore.set(hasCanvasesAtom, false);
  };
}

export const canvasService = (): CanvasEvents => provided;
