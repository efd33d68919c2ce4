// @vitest-environment jsdom
import { Editor } from '@tiptap/core';
import { afterEach, expect, test, vi } from 'vitest';
import '#renderer/shared/testing/missing-features.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { canvasExtensions } from '../model/extensions.ts';
import { copyCanvasContent } from './copy-canvas-content.ts';

// Restores the real `navigator` and `ClipboardItem`.
afterEach(() => vi.unstubAllGlobals());

test('a copy keeps line breaks in plain text, and its formatting for other programs', async () => {
  await openTestPage('en');
  // Contains a line break, a no-break space and a table, each of which the copy treats in its own
  // way.
  const content = '<p>one<br>two\u00a0three</p><p>four</p><table><tr><td>five</td></tr></table>';
  const editor = new Editor({
    element: document.createElement('div'),
    extensions: canvasExtensions,
    content,
  });
  const write = vi.fn(async (_items: { types: Record<string, Blob> }[]) => {});
  vi.stubGlobal('navigator', { clipboard: { write } });
  // Keeps the blobs that it is given, so that the test can read them back from the recorded call.
  vi.stubGlobal(
    'ClipboardItem',
    class {
      readonly types: Record<string, Blob>;
      constructor(types: Record<string, Blob>) {
        this.types = types;
      }
    },
  );
  await copyCanvasContent(editor);
  const copied = write.mock.calls[0]?.[0][0]?.types ?? {};
  // A line break becomes one newline, blocks are parted by an empty line, and the no-break space
  // is now a normal one.
  expect(await copied['text/plain']?.text()).toMatch(/^one\ntwo three\n\nfour\n\nfive/);
  // Other programs don't have the app's stylesheet, so the borders must be inline.
  expect(await copied['text/html']?.text()).toContain('border: 1px solid');
  editor.destroy();
});
