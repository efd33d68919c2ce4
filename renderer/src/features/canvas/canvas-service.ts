import { pageStore } from '#renderer/shared/page-store.ts';
import type { RunEvent } from '#shared/service-api/runs.ts';
import { hasCanvasesAtom } from './canvases.ts';

export interface CanvasEventResult {
  handled: boolean;
  /** The canvas that the event wrote. */
  canvasId?: number;
  /** What was to be revised is gone. */
  outOfRange?: boolean;
  /** The revision is read back from the service; the promise tells how that ends. */
  serverSyncRevisionMode?: string;
  syncPromise?: Promise<unknown>;
}

/** What the chat needs of the canvases of the page. */
export interface CanvasEvents {
  handleStreamEvent(
    event: RunEvent,
    conversationId: string,
    options: { openPanelOnCanvasStart: boolean },
  ): CanvasEventResult;
  /** Brings the conversation's canvases to rest after a run. */
  recoverFromStreamAbort(conversationId: string): void;
  syncCanvas(canvas: { conversationId: string; canvasId: number; title: string }): Promise<unknown>;
  /** It was deleted, and its canvases with it. */
  forgetConversation(conversationId: string): void;
  /** Lets go of the canvas that is open. */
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

/** The canvases provide it once their code is loaded. */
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
