// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { APIError } from '#shared/http/api-error.ts';
import { canvasSchema } from '../model/extensions.ts';
import { htmlOf, readDocument } from '../model/html.ts';
import { StoredCanvas } from '../sync/testing/stored-canvas.ts';
import { canvasViewsAtom } from './canvas-views.ts';
import { PageCanvases } from './page-canvases.ts';

const canvas = { conversationId: '1', canvasId: 7 };
let stored: StoredCanvas;
let canvases: PageCanvases;
/** Each write waits here when a test holds it. */
let gate: Promise<void>;

const html = () => htmlOf(stored.content);
const state = () => ({ ...stored.served, content: html() });
const view = () => pageStore.get(canvasViewsAtom).get(7);
const editor = () => view()?.editor as NonNullable<ReturnType<typeof view>>['editor'];

function assertUnchanged(isUnchanged: boolean): void {
  if (!isUnchanged) throw new APIError(409, 'Conflict', state());
}

beforeEach(async () => {
  await openTestPage();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  stored = new StoredCanvas(readDocument(canvasSchema, '<p>one</p><p>two</p>'));
  gate = Promise.resolve();
  canvases = new PageCanvases({
    load: async () => ({ ...state(), canvas_id: 7, conversation_id: 1, title: 'Letter', updated_at: '' }),
    async save(_canvas, content, revision) {
      await gate;
      assertUnchanged(stored.revision === revision);
      stored.save(readDocument(canvasSchema, content));
      return { ...stored.served, stamped_html: html() };
    },
    async keepVersion(_canvas, revision) {
      assertUnchanged(stored.revision === revision);
      stored.keepVersion();
      return { version: stored.versions.length };
    },
    async restore(_canvas, version, expected) {
      assertUnchanged(stored.versions.length === expected);
      stored.restore(version);
      return state();
    },
    listVersions: vi.fn(),
    getVersion: vi.fn(),
  });
  await canvases.openCanvas(canvas);
});

afterEach(() => {
  canvases.clearCanvas(canvas);
  vi.useRealTimers();
});

test('typing is saved three seconds after its end, and after six however long it lasts', async () => {
  editor().commands.insertContentAt(4, '!');
  await vi.advanceTimersByTimeAsync(2900);
  expect(html()).not.toContain('one!');
  await vi.advanceTimersByTimeAsync(200);
  expect(html()).toContain('one!');
  for (let second = 0; second < 6; second += 1) {
    editor().commands.insertContentAt(5, '!');
    await vi.advanceTimersByTimeAsync(1010);
  }
  expect(html()).toMatch(/one!!!!/);
});

test('what is typed while a save is under way stays, and is saved next', async () => {
  const { promise, resolve } = Promise.withResolvers<void>();
  gate = promise;
  editor().commands.insertContentAt(4, ' a');
  const save = canvases.saveCanvas(canvas);
  editor().commands.insertContentAt(6, 'b');
  resolve();
  await save;
  expect(editor().getText()).toContain('one ab');
  expect(view()?.isDirty).toBe(true);
  await vi.advanceTimersByTimeAsync(3000);
  expect([html().includes('one ab'), view()?.isDirty]).toEqual([true, false]);
});

test('a failed save is said, and tried again by itself', async () => {
  gate = Promise.reject(new Error('away'));
  gate.catch(() => {});
  editor().commands.insertContentAt(4, '!');
  await vi.advanceTimersByTimeAsync(3000);
  expect(view()).toMatchObject({ saveStatus: 'error', isDirty: true });
  gate = Promise.resolve();
  await vi.advanceTimersByTimeAsync(15_000);
  expect(view()).toMatchObject({ saveStatus: 'idle', isDirty: false });
  expect(html()).toContain('one!');
});

test('a text is shown while a run writes it, and one undo brings back what was there', async () => {
  const run = { openPanelOnCanvasStart: false };
  const event = { canvas_id: 7, title: 'Letter' };
  canvases.handleStreamEvent({ type: 'canvas_start', ...event }, '1', run);
  canvases.handleStreamEvent({ type: 'canvas_delta', ...event, delta: '<h1>New</h1><p>unfin' }, '1', run);
  await vi.advanceTimersByTimeAsync(300);
  expect([editor().getText(), view()?.editable]).toEqual([expect.stringContaining('unfin'), false]);
  stored.save(readDocument(canvasSchema, '<h1>New</h1><p>unfinished</p>'));
  const { content, revision, current_version: version } = state();
  canvases.handleStreamEvent({ type: 'canvas_end', ...event, content, revision, version }, '1', run);
  expect(view()).toMatchObject({ editable: true, isDirty: false, review: expect.anything() });
  editor().commands.undo();
  expect(editor().getText()).toBe('one\n\ntwo');
});

test('a run that breaks off leaves the canvas as the service has it', async () => {
  canvases.handleStreamEvent({ type: 'canvas_start', canvas_id: 7, title: '' }, '1', {
    openPanelOnCanvasStart: false,
  });
  expect(view()?.editable).toBe(false);
  canvases.recoverFromStreamAbort('1');
  await vi.advanceTimersByTimeAsync(0);
  expect([editor().getText(), view()?.editable]).toEqual(['one\n\ntwo', true]);
});

test('a revert takes back what the agent changed, and leaves what was typed since', async () => {
  stored.save(readDocument(canvasSchema, html().replace('two', 'three')));
  await canvases.syncCanvas({ ...canvas, title: '' });
  expect(view()?.review).not.toBe(null);
  editor().commands.insertContentAt(4, '!');
  canvases.revertReview(canvas);
  expect([editor().getText(), view()?.review]).toEqual(['one!\n\ntwo', null]);
  await vi.advanceTimersByTimeAsync(3000);
  expect(html()).toMatch(/one!.*two/);
});

test('where both changed the same place, nothing is saved until somebody chooses', async () => {
  editor().commands.insertContentAt(4, '!');
  stored.save(readDocument(canvasSchema, html().replace('one', 'other')));
  expect(await canvases.saveCanvas(canvas)).toBe(false);
  expect(view()).toMatchObject({ conflict: true, isDirty: true });
  canvases.resolveConflict(7, true);
  await vi.advanceTimersByTimeAsync(3000);
  expect(html()).toContain('one!');
  expect(view()).toMatchObject({ conflict: false, isDirty: false });
});

test('a version is kept before an older one is restored', async () => {
  editor().commands.insertContentAt(4, '!');
  await canvases.restoreVersion({ ...canvas, version: 1, expectedVersion: 1 });
  expect(editor().getText()).toBe('one\n\ntwo');
  expect(stored.versions.map((version) => version.firstChild?.textContent)).toEqual(['one', 'one!', 'one']);
});
