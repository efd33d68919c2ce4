// @vitest-environment jsdom
import { Editor } from '@tiptap/core';
import { EditorState, type Transaction } from '@tiptap/pm/state';
import { afterEach, expect, test } from 'vitest';
import { canvasExtensions } from '../model/extensions.ts';
import { htmlOf, readDocument } from '../model/html.ts';
import { RandomDocument } from '../model/testing/random-document.ts';
import { changeDocument } from './change-document.ts';
import { hasSameContent } from './content.ts';
import { showDocument } from './show-document.ts';
import { withStampedIds } from './stamped-ids.ts';
import { redo, undo, undoRedoNoScroll, undoSteps } from './undo.ts';

/**
 * The seeds run from 1 up to this number, so a failure reported for seed 250 comes back only if
 * CANVAS_SEEDS is at least 250.
 */
const SEEDS = Number(process.env.CANVAS_SEEDS ?? 100);

const cell = '<table><tr><td>a</td></tr></table>';

/**
 * Holds one editor at a time. A second `open` within a test would replace it, and the first would
 * then not be destroyed.
 */
let editor: Editor;
afterEach(() => editor.destroy());

function open(html: string): Editor {
  editor = new Editor({
    element: document.createElement('div'),
    extensions: [...canvasExtensions, undoRedoNoScroll],
  });
  // The text goes in through `showDocument` and must leave no undo step: the tests below count
  // their undo steps from here.
  showDocument(editor, readDocument(editor.schema, html));
  return editor;
}

test('new ids after a save change neither the caret nor the undo steps', () => {
  // Position 3 lies between "n" and "e", as the paragraph's content starts at 1. Ids are
  // attributes and take up no positions, so the caret must still be at 3 afterwards.
  open('<p>one</p><ul><li>two</li></ul><p></p>').commands.setTextSelection(3);
  const html = htmlOf(editor.state.doc);
  const stampedHtml = '<p data-nid="1">one</p><ul><li data-nid="2"><p data-nid="3">two</p></li></ul>';
  const stamped = withStampedIds(editor.state.doc, html, stampedHtml);
  if (!stamped) throw new Error('Not taken for the same text');
  showDocument(editor, stamped);
  expect(htmlOf(editor.state.doc)).toBe(stampedHtml);
  expect([editor.state.selection.from, editor.can().undo()]).toEqual([3, false]);
  // The answer to a save may carry ids only for the text that was sent. With "one" replaced by
  // "new" it is a different text, and the result is null.
  expect(withStampedIds(editor.state.doc, html, stampedHtml.replace('one', 'new'))).toBe(null);
});

test.each([
  ['<h1>Plan</h1>', `<h1>Plan</h1>${cell}`, 1],
  ['', `${cell}<p>End</p>`, 10],
])(
  'a draft that grows from %s to %s has the caret at its beginning, outside tables',
  (before, after, caret) => {
    open(before);
    showDocument(editor, readDocument(editor.schema, after));
    expect(editor.state.selection.from).toBe(caret);
  },
);

test.each([
  ['a word before the caret', '<p data-nid="1">a bc</p>', '<p data-nid="1">a new bc</p>', 'c'],
  ['another paragraph', '<p>a</p><p>bc</p>', '<h2>new</h2><p>a</p><p>bc</p>', 'c'],
  [
    'another cell',
    '<table data-nid="1"><tr><td><p data-nid="2">a</p></td><td><p data-nid="3">bc</p></td></tr></table>',
    '<table data-nid="1"><tr><td><p data-nid="2">new</p></td><td><p data-nid="3">bc</p></td></tr></table>',
    'c',
  ],
])('the caret stays before its letter when %s changes', (_case, before, after, letter) => {
  open(before);
  // Looks the letter up in the current document, so the expected caret moves with the text: in the
  // first case "c" is at 4 before the change and at 8 after it. The letter must occur only once,
  // since a later match would win.
  const placeOf = (text: string) => {
    let place = -1;
    editor.state.doc.descendants((node, position) => {
      if (node.text?.includes(text)) place = position + node.text.indexOf(text);
    });
    return place;
  };
  editor.commands.setTextSelection(placeOf(letter));
  showDocument(editor, readDocument(editor.schema, after), { isUndoStep: true });
  expect(editor.state.selection.from).toBe(placeOf(letter));
  editor.commands.undo();
  expect(editor.getText()).not.toContain('new');
});

test("an agent's edit is one undo step between those of the user", () => {
  open('<p>a</p>').commands.insertContentAt(2, 'b');
  showDocument(editor, readDocument(editor.schema, '<h1>c</h1><p>d</p>'), { isUndoStep: true });
  editor.commands.insertContentAt(2, 'e');
  // The undo steps come back in reverse: first "e" goes, then the agent's whole replacement, then
  // "b".
  const undone = [0, 1, 2].map(() => {
    editor.commands.undo();
    return htmlOf(editor.state.doc);
  });
  expect(undone).toEqual(['<h1>c</h1><p>d</p>', '<p>ab</p>', '<p>a</p>']);
});

test('undo and redo work from the menu of the operating system', () => {
  open('<p>a</p>').commands.insertContentAt(2, 'b');
  // `dispatchEvent` returns false only if a handler has cancelled the event, which shows that the
  // browser's own undo is kept out. Without `cancelable` it would return true even then.
  const choose = (inputType: string) =>
    editor.view.dom.dispatchEvent(new InputEvent('beforeinput', { inputType, cancelable: true }));
  expect([choose('historyUndo'), editor.getText()]).toEqual([false, 'a']);
  expect([choose('historyRedo'), editor.getText()]).toEqual([false, 'ab']);
});

test('any document can be changed into any other, and back', () => {
  for (let seed = 1; seed <= SEEDS; seed += 1) {
    const documents = new RandomDocument(seed);
    const [one, other] = [documents.doc(), documents.doc()];
    // A bare state with the undo plugin is enough here. `dispatch` replaces `state`, so that
    // `undo` and `redo` each start from the result of the step before.
    let state = EditorState.create({ doc: one, plugins: [undoSteps()] });
    const dispatch = (transaction: Transaction) => {
      state = state.apply(transaction);
    };
    dispatch(changeDocument(state, other, false));
    // The change itself must give exactly the other document, while undo is held only to
    // `hasSameContent`.
    expect(state.doc.eq(other), `seed ${seed}`).toBe(true);
    undo(state, dispatch);
    expect(hasSameContent(state.doc, one), `seed ${seed}: undo`).toBe(true);
    redo(state, dispatch);
    // The documents are turned into strings only after a mismatch, so that a failure prints both.
    if (!hasSameContent(state.doc, other)) expect(String(state.doc)).toBe(String(other));
  }
});
