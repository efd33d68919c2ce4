/*
 * Checks which finished tasks make the plugin synchronize the open canvas. The cases share one
 * base task and one mock of `syncCanvas`. They vary the task's fields or the conversation, and
 * state how many calls are expected.
 */
import { expect, test, vi } from 'vitest';
import { openPanel } from '#renderer/features/panels/panels.ts';
import type { Task } from '#shared/service-api/runs.ts';
import { CanvasTaskCompletionPlugin } from './canvas-task-completion-plugin.ts';
import './canvases.ts';

/**
 * Vitest moves `vi.mock` above the imports, so the mock that its factory refers to has to be
 * hoisted as well.
 */
const { syncCanvas } = vi.hoisted(() => ({ syncCanvas: vi.fn() }));
vi.mock('./open-canvases.ts', () => ({ openCanvases: () => ({ syncCanvas }) }));

const task: Task = {
  task_id: 't',
  status: 'completed',
  kind: 'canvas_revision',
  canvas_id: 7,
  completed_at: null,
};

test.each<[string, Partial<Task>, string, number]>([
  ['the open canvas', {}, '1', 1],
  ['another canvas', { canvas_id: 8 }, '1', 0],
  ['no canvas', { canvas_id: null, kind: 'chat' }, '1', 0],
  ['a canvas of another conversation', {}, '2', 0],
])('a task that revised %s', async (_case, changes, conversationId, reads) => {
  // The mock is shared, so calls from the previous case would otherwise count in this one.
  syncCanvas.mockReset();
  openPanel({ id: 'canvas:7', type: 'canvas', canvasId: 7, conversationId: '1', label: 'Letter' });
  await new CanvasTaskCompletionPlugin().onTaskCompleted({ conversationId, task: { ...task, ...changes } });
  expect(syncCanvas).toHaveBeenCalledTimes(reads);
  if (reads) expect(syncCanvas).toHaveBeenCalledWith({ conversationId: '1', canvasId: 7, title: 'Letter' });
});
