// @vitest-environment jsdom
import { Editor } from '@tiptap/core';
import { expect, onTestFinished, test } from 'vitest';
import { canvasExtensions } from './extensions.ts';
import { htmlOf } from './html.ts';

const table = '<table><tr><td>a</td><td>b</td></tr></table>';

// Each row has the key, the text of the line with the caret, the caret's offset in it, the
// content, and the text expected after typing X.
test.each([
  ['Backspace', 'c', 0, `${table}<p>c</p>`, 'abXc'],
  ['Delete', 'c', 1, `<p>c</p>${table}`, 'cXab'],
  ['Backspace', '', 0, `${table}<p></p><p>d</p>`, 'abXd'],
])(
  '%s beside a table moves the caret into it, and typing replaces nothing',
  (key, line, offset, html, text) => {
    const editor = new Editor({
      element: document.createElement('div'),
      extensions: canvasExtensions,
      content: html,
    });
    onTestFinished(() => editor.destroy());
    // Visits top-level blocks only, so the cells can't match. Adding 1 to the position steps
    // inside the paragraph.
    editor.state.doc.forEach((node, position) => {
      if (node.isTextblock && node.textContent === line)
        editor.commands.setTextSelection(position + 1 + offset);
    });
    const event = new KeyboardEvent('keydown', { key });
    // Asks the key handlers directly, until one of them reports the key as handled.
    editor.view.someProp('handleKeyDown', (handle) => handle(editor.view, event));
    editor.view.dispatch(editor.state.tr.insertText('X'));
    expect(editor.state.doc.textContent).toBe(text);
    // Two paragraphs are in the cells and one is beside the table. In the last case that one is
    // "d", so the empty line must be gone.
    expect(htmlOf(editor.state.doc).match(/<p>/g)).toHaveLength(3);
  },
);

const tasks = '<ul data-type="taskList"><li data-type="taskItem"><div><p>a</p></div></li></ul>';

test.each(['<p>a</p>', table, '<ul><li><p>a</p></li></ul>', tasks, '<pre><code>a</code></pre>'])(
  'Tab stays in %s unless Escape was pressed before',
  (html) => {
    // An element can only take the focus while it is on the page.
    const element = document.body.appendChild(document.createElement('div'));
    const editor = new Editor({ element, extensions: canvasExtensions, content: html });
    onTestFinished(() => {
      editor.destroy();
      element.remove();
    });
    editor.commands.focus('start');
    /** Whether the browser may go on to what is beside the text. */
    const press = (key: string) =>
      editor.view.dom.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
    // `dispatchEvent` returns false if a handler prevented the default, which means that the
    // editor used the key.
    expect(press('Tab')).toBe(false);
    press('Escape');
    // Shift+Tab begins with a keydown of Shift, which must not undo the effect of Escape.
    press('Shift');
    expect(press('Tab')).toBe(true);
  },
);
