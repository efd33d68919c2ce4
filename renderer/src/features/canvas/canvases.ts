import { atom } from 'jotai';

/** What the rest of the page needs to know of a canvas that is open. */
export interface CanvasAggregate {
  draft: {
    /** Not stored by the service yet. */
    isDirty: boolean;
    /** Not in a version of its own yet. */
    hasUserEditSinceSnapshot: boolean;
    snapshotStatus: 'idle' | 'saving' | 'error';
  };
}

declare module '#renderer/features/panels/panels.ts' {
  interface PanelStates {
    canvas: {
      canvasId: number;
      /** The conversation that can change it. */
      conversationId: string | null;
      label: string;
    };
  }
}

export function canvasPanelId(canvasId: number): string {
  return `canvas:${canvasId}`;
}

/** Whether the page can open canvases by now. */
export const hasCanvasesAtom = atom(false);

export const canvasAggregatesAtom = atom<ReadonlyMap<number, CanvasAggregate>>(new Map());
export const activeCanvasIdAtom = atom<number | null>(null);
export const activeCanvasConversationIdAtom = atom<string | null>(null);
export const activeCanvasMetaAtom = atom<{ title: string } | null>(null);
/** The canvas that a run is writing. */
export const activeStreamingCanvasIdAtom = atom<number | null>(null);
