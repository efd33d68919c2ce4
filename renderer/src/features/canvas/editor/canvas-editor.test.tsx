// @vitest-environment jsdom
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { workspaceModeAtom } from '#renderer/features/layout/workspace-mode.ts';
import { openPanel, type Panel } from '#renderer/features/panels/panels.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { CanvasApi } from '../service/canvas-api.ts';
import { PageCanvases } from '../service/page-canvases.ts';
import { CanvasEditor } from './canvas-editor.tsx';

const canvas = { canvasId: 7, conversationId: '1' };
const panel: Panel<'canvas'> = { id: 'canvas:7', type: 'canvas', label: 'Letter', ...canvas };
const stored = { content: '<p>one</p>', revision: 1, current_version: 1, updated_at: '' };
const api: Partial<CanvasApi> = {
  load: async () => ({ ...stored, canvas_id: 7, conversation_id: 1, title: 'Letter' }),
};
const keeper = {
  write: async () => {},
  written: async () => {},
  takeOver: async () => {},
  release: async () => {},
};

const page = vi.hoisted(() => ({ canvases: null as PageCanvases | null }));
vi.mock('../open-canvases.ts', () => ({ openCanvases: () => page.canvases }));

beforeEach(() => {
  page.canvases = new PageCanvases(api as CanvasApi, () => keeper);
  openPanel(panel);
  return () => page.canvases?.clearCanvas(canvas);
});

test('shortcuts apply only to the canvas with the focus', async () => {
  const bridge = await openTestPage('en');
  const show = (isFocused: boolean) => (
    <CanvasEditor panel={panel} pane="main" isFocused={isFocused} mouseEventsEnabled />
  );
  const { rerender } = render(show(false));
  const text = await screen.findByText('one');
  const save = vi.spyOn(page.canvases as PageCanvases, 'saveCanvas').mockResolvedValue(true);
  const pressSave = () => fireEvent.keyDown(text, { code: 'KeyS', ctrlKey: true });
  const { setShortcutOverride } = window.torvan.app;
  expect([pressSave(), save.mock.calls, vi.mocked(setShortcutOverride).mock.calls]).toEqual([true, [], []]);

  rerender(show(true));
  expect([pressSave(), save.mock.calls]).toEqual([false, [[{ canvasId: 7 }]]]);
  expect(setShortcutOverride).toHaveBeenLastCalledWith('canvas');
  const press = (...commands: string[]) =>
    act(() => {
      for (const command of commands) bridge.emit('app', 'shortcutOverrideCommand', 'canvas', command);
    });
  press('zoomIn', 'zoomIn');
  screen.getByText('120%');
  press('zoomOut');
  screen.getByText('110%');
  press('resetZoom');
  screen.getByText('100%');

  act(() => pageStore.set(workspaceModeAtom, 'code'));
  expect(setShortcutOverride).toHaveBeenLastCalledWith(null);
  act(() => pageStore.set(workspaceModeAtom, 'chat'));
  expect(setShortcutOverride).toHaveBeenLastCalledWith('canvas');
  rerender(show(false));
  expect(setShortcutOverride).toHaveBeenLastCalledWith(null);
});

test('an editor that cannot be drawn says so in its place, and can be drawn again', async () => {
  await openTestPage('en');
  const unloaded = page.canvases;
  page.canvases = {
    loadCanvas: () => {
      throw new Error('broken');
    },
  } as never;
  render(<CanvasEditor panel={panel} pane="main" isFocused mouseEventsEnabled />);
  screen.getByText('Could not display the canvas editor');
  page.canvases = unloaded;
  fireEvent.click(screen.getByRole('button', { name: 'Retry' }));
  await screen.findByText('one');
});

test('the very next key after a button for the text is for the text again', async () => {
  await openTestPage('en');
  render(<CanvasEditor panel={panel} pane="main" isFocused mouseEventsEnabled />);
  const text = (await screen.findByText('one')).closest('[contenteditable]');
  const bold = screen.getByRole('button', { name: 'Bold' });
  bold.focus();
  fireEvent.click(bold);
  expect(document.activeElement).toBe(text);
});
