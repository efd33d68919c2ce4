/*
 * Puts the whole document on the clipboard as HTML and plain text in one item, and reports the
 * result in a toast. An error at any step is logged and shown, not passed on to the caller.
 */
import type { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import i18next from 'i18next';
import { toast } from 'sonner';
import { areaLog } from '#shared/log/area-log.ts';

const log = areaLog('CLIPBOARD');

/** Copies the whole canvas as a selection would be copied: formatted for other programs, and as plain text. */
export async function copyCanvasContent({ view, state: { doc } }: Editor): Promise<void> {
  try {
    const { dom } = view.serializeForClipboard(doc.slice(0, doc.content.size));
    // Leaf nodes have no text of their own, so without this a line break would join the words
    // around it.
    const textOf = (leaf: Node) => (leaf.type.name === 'hardBreak' ? '\n' : '');
    // `one<br>two` in one paragraph and `four` in the next give `one\ntwo\n\nfour`.
    const text = doc.textBetween(0, doc.content.size, '\n\n', textOf).replaceAll('\u00a0', ' ');
    const blobOf = (content: string, type: string) => new Blob([content], { type });
    await navigator.clipboard.write([
      new ClipboardItem({
        'text/html': blobOf(dom.innerHTML, 'text/html'),
        'text/plain': blobOf(text, 'text/plain'),
      }),
    ]);
    toast.success(i18next.t('common:copyCompleted'));
  } catch (error) {
    log.warn('Failed to copy canvas content:', error);
    toast.error(i18next.t('common:copyFailed'));
  }
}
