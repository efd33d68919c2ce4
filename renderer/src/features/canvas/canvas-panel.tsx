import i18next from 'i18next';
import { atom } from 'jotai';
import { NotebookPen } from 'lucide-react';
import { z } from 'zod';
import type { PanelKind } from '#renderer/features/panels/panel-kinds.ts';
import { loadLater } from '#renderer/shared/load-later.tsx';
import { importCanvases, openCanvases } from './open-canvases.ts';
import { canvasView } from './service/canvas-views.ts';

export const canvasPanelKind: PanelKind<'canvas'> = {
  name: ({ label }) => label || i18next.t('common:canvas.sectionTitle'),
  icon: () => <NotebookPen size={16} aria-hidden="true" />,
  Content: loadLater(async () => {
    const [{ CanvasEditor }] = await Promise.all([import('./editor/canvas-editor.tsx'), importCanvases()]);
    return CanvasEditor;
  }),
  storedState: z.object({ canvasId: z.number(), conversationId: z.string(), label: z.string() }),
  keeper: {
    hasUnsavedAtom: ({ canvasId }) => atom((get) => get(canvasView(canvasId))?.isDirty ?? false),
    save: async ({ canvasId }) => (await openCanvases()?.snapshotCanvasVersion({ canvasId })) ?? true,
    release: ({ canvasId }) => openCanvases()?.clearCanvas({ canvasId }),
    saveAll: async () => (await openCanvases()?.snapshotAll()) ?? true,
  },
};
