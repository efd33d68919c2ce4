/*
 * Opens a canvas editor with its table tools on the HTML given in the `tables` parameter. The
 * editor is made once, filled before the first render and then shared by the page and the tools.
 */
import { Editor } from '@tiptap/core';
import { useRef, useState } from 'react';
import { EditorPage } from '#renderer/features/canvas/editor/editor-page.tsx';
import { canvasExtensions } from '#renderer/features/canvas/model/extensions.ts';
import { readDocument } from '#renderer/features/canvas/model/html.ts';
import paper from '#renderer/features/canvas/page/canvas-page.module.css';
import { showDocument } from '#renderer/features/canvas/sync/show-document.ts';
import { undoRedoNoScroll } from '#renderer/features/canvas/sync/undo.ts';
import { TableTools } from '#renderer/features/canvas/table/table-tools.tsx';
import styles from './tables-page.module.css';

/** A canvas by itself, with what is written in the page's address. */
export function TablesPage() {
  const scrollContainerRef = useRef<HTMLDivElement>(null);
  // The function itself is passed, not its result, so React calls it for the initial state and not
  // on every render.
  const [editor] = useState(openEditor);
  return (
    <main className={styles.page}>
      <div ref={scrollContainerRef} className={paper.desk}>
        <EditorPage editor={editor} />
        <TableTools editor={editor} scrollContainerRef={scrollContainerRef} />
      </div>
    </main>
  );
}

function openEditor(): Editor {
  const editor = new Editor({
    element: document.createElement('div'),
    extensions: [...canvasExtensions, undoRedoNoScroll],
    editorProps: { attributes: { spellcheck: 'false', 'aria-label': 'Canvas' } },
  });
  const html = new URLSearchParams(location.search).get('tables') ?? '';
  // The editor has to exist first, since the HTML is read by the schema that its extensions make
  // up.
  showDocument(editor, readDocument(editor.schema, html));
  return editor;
}
