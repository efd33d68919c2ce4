import { setTimeout as delay } from 'node:timers/promises';
import type { RunEvent } from '#shared/service-api/runs.ts';
import type { Artifacts, Sources } from '../artifacts/artifacts.ts';
import type { CanvasStore } from '../canvases/canvas-store.ts';

export interface CanvasNeeds {
  artifacts: Artifacts;
  canvases: CanvasStore;
}

interface Order {
  taskId: string;
  conversationId: number;
  title: string;
  sources: Sources;
  /** Between two blocks. */
  pauseMs: number;
}

/** Writes a canvas, block by block. What is there when the run is stopped stays. */
export async function* canvasEvents(
  { artifacts, canvases }: CanvasNeeds,
  { taskId, conversationId, title, sources, pauseMs }: Order,
  signal: AbortSignal,
): AsyncGenerator<RunEvent> {
  const blocks = await artifacts.readAsHtml({ title, sources }, signal);
  const canvas_id = canvases.begin(conversationId, taskId, title);
  yield { type: 'canvas_start', canvas_id, title };
  let written = '';
  try {
    for (const block of blocks) {
      if (pauseMs > 0) await delay(pauseMs, undefined, { signal });
      written += block;
      yield { type: 'canvas_delta', canvas_id, delta: block };
    }
  } finally {
    canvases.save(canvas_id, written);
  }
  const version = canvases.keepVersion(canvas_id, 'ai_mirror');
  const { content = '', revision = 0 } = canvases.byId(canvas_id) ?? {};
  yield { type: 'canvas_end', canvas_id, content, revision, version };
}
