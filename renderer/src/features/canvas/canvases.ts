import { atom } from 'jotai';
import { activePanelAtom, asType, openPanel, updatePanel } from '#renderer/features/panels/panels.ts';

declare module '#renderer/features/panels/panels.ts' {
  interface PanelStates {
    canvas: {
      canvasId: number;
      /** The conversation whose agent can change the canvas. */
      conversationId: string;
      label: string;
    };
  }
}

export function canvasPanelId(canvasId: number): string {
  return `canvas:${canvasId}`;
}

interface NamedCanvas {
  canvasId: number;
  conversationId: string;
  title: string;
}

/** Opens or activates the panel of the canvas, with its current title. */
export function showCanvasPanel({ canvasId, conversationId, title }: NamedCanvas): void {
  const panel = { id: canvasPanelId(canvasId), type: 'canvas' } as const;
  openPanel({ ...panel, canvasId, conversationId, label: title });
  updatePanel(panel, { label: title });
}

const activeCanvasAtom = atom((get) => asType('canvas', get(activePanelAtom)) ?? null);
export const activeCanvasIdAtom = atom((get) => get(activeCanvasAtom)?.canvasId ?? null);
export const activeCanvasConversationIdAtom = atom((get) => get(activeCanvasAtom)?.conversationId ?? null);
export const activeCanvasMetaAtom = atom((get) => {
  const canvas = get(activeCanvasAtom);
  return canvas && { title: canvas.label };
});

/** The canvas that the agent is writing. */
export const activeStreamingCanvasIdAtom = atom<number | null>(null);
