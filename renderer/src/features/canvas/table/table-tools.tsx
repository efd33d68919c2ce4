import type { Editor } from '@tiptap/core';
import { type RefObject, useReducer } from 'react';
import { useEditorMeasures } from '../page/use-editor-measures.ts';
import { ColumnResizeHandles } from './drags/column-resize-handles.tsx';
import { computeResizeHandles } from './measures/resize-handles.ts';
import { computeTableMenuAnchors } from './measures/table-menu-anchors.ts';
import { TableMenus } from './menus/table-menus.tsx';

interface Props {
  editor: Editor;
  scrollContainerRef: RefObject<HTMLElement | null>;
}

/** What shapes the table in which the selection stands. */
export function TableTools({ editor, scrollContainerRef }: Props) {
  // Drawn anew, they are measured anew.
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const anchors = useEditorMeasures(editor, scrollContainerRef, computeTableMenuAnchors);
  const handles = useEditorMeasures(editor, scrollContainerRef, computeResizeHandles);
  return (
    <>
      {handles && <ColumnResizeHandles editor={editor} handles={handles} onPreview={redraw} />}
      {anchors && <TableMenus editor={editor} anchors={anchors} />}
    </>
  );
}
