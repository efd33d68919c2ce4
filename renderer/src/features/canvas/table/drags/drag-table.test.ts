// @vitest-environment jsdom
import { Editor } from '@tiptap/core';
import { afterEach, expect, test, vi } from 'vitest';
import '#renderer/shared/testing/missing-features.ts';
import { canvasExtensions } from '../../model/extensions.ts';
import { getTableContext, type TableContext } from '../commands/table-context.ts';
import { dragTable } from './drag-table.ts';

const editor = new Editor({
  element: document.createElement('div'),
  extensions: canvasExtensions,
  content: '<p>one</p><table><tr><td>a</td><td>b</td></tr></table><p>two</p>',
});
/**
 * `updateState` puts this state back after each test, so every test starts with the same document
 * and the table at position 5.
 */
const { state } = editor;
afterEach(() => editor.view.updateState(state));

function drag() {
  // Position 9 is in the first cell, before the "a", so `getTableContext` finds the table.
  editor.commands.setTextSelection(9);
  const told = { move: vi.fn(), release: vi.fn(), cancel: vi.fn() };
  const end = dragTable(editor, getTableContext(editor) as TableContext, told);
  return { ...told, end };
}

/**
 * A plain `MouseEvent` is enough, as `dragTable` picks events by their type and the callbacks are
 * mocks.
 */
const point = (type: string) => window.dispatchEvent(new MouseEvent(type));
const press = (key: string) => window.dispatchEvent(new KeyboardEvent('keydown', { key }));

test('a release gets the position of the table after text before it has changed', () => {
  const { move, release } = drag();
  point('pointermove');
  // Seven letters before the table shift it from 5 to 12. The transaction sets no selection, so
  // the drag goes on.
  editor.view.dispatch(editor.state.tr.insertText('twenty-', 1));
  point('pointerup');
  // The second move and release show that the listeners are gone after the first release.
  point('pointermove');
  point('pointerup');
  expect(move).toHaveBeenCalledOnce();
  expect(release.mock.calls).toEqual([[12]]);
});

// Each case reaches `cancel` by a window event or a transaction. The other document again has a
// table of two columns and one row, so its size alone wouldn't give the change away. The added
// column does change the size.
test.each([
  ['Escape', () => press('Escape')],
  ['a cancelled pointer', () => point('pointercancel')],
  ['another window', () => window.dispatchEvent(new FocusEvent('blur'))],
  ['another selection', () => editor.commands.setTextSelection(2)],
  ['another document', () => editor.commands.setContent('<table><tr><td>c</td><td>d</td></tr></table>')],
  ['another column', () => editor.commands.addColumnAfter()],
])('%s cancels the drag, and the release has no effect', (_case, interrupt) => {
  const { move, release, cancel } = drag();
  interrupt();
  // These events come after the interruption and must reach neither callback.
  point('pointermove');
  point('pointerup');
  expect(cancel).toHaveBeenCalledOnce();
  expect([move, release].flatMap(({ mock }) => mock.calls)).toEqual([]);
});

test('a drag that the page ends is neither released nor cancelled', () => {
  const { release, cancel, end } = drag();
  // The returned function removes the listeners silently, so the caller has to tidy up by itself.
  end();
  press('Escape');
  point('pointerup');
  expect([release, cancel].flatMap(({ mock }) => mock.calls)).toEqual([]);
});
