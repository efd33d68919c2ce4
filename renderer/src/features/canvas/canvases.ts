import { atom } from 'jotai';
import { activePanelAtom, asType } from '#renderer/features/panels/panels.ts';

declare module '#renderer/features/panels/panels.ts' {
  interface PanelStates {
    canvas: {
      canvasId: number;
      /** The conversation that can change it. */
      conversationId: string;
      label: string;
    };
  }
}

export function canvasPanelId(canvasId: number): string {
  return `canvas:${canvasId}`;
}

/** Whether the page can open canvases by now. */
export const hasCanvasesAtom = atom(false);

const activeCanvasAtom = atom((get) => asType('canvas', get(activePanelAtom)) ?? null);
export const activeCanvasIdAtom = atom((get) => get(activeCanvasAtom)?.canvasId ?? null);
export const activeCanvasConversationIdAtom = atom((get) => get(activeCanvasAtom)?.conversationId ?? null);
export const activeCanvasMetaAtom = atom((get) => {
  const canvas = get(activeCanvasAtom);
  return canvas && { title: canvas.label };
});

/** The canvas that a run is writing. */
export const activeStreamingCanvasIdAtom = atom<number | null>(null);
