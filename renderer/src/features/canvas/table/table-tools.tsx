/*
 * Measures the table at the selection twice, once for the resize handles and once for the menus,
 * and renders each group from its own result. A preview during resizing calls `redraw`, which
 * renders this component again so that the controls can follow the changed widths.
 */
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

/** The controls of the table that contains the selection. */
export function TableTools({ editor, scrollContainerRef }: Props) {
  // Each rendering measures the table again.
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  // Either result can be empty, and then only that group of controls is left out.
  const anchors = useEditorMeasures(editor, scrollContainerRef, computeTableMenuAnchors);
  const handles = useEditorMeasures(editor, scrollContainerRef, computeResizeHandles);
  return (
    <>
      {handles && <ColumnResizeHandles editor={editor} handles={handles} onPreview={redraw} />}
      {anchors && <TableMenus editor={editor} anchors={anchors} />}
    </>
  );
}
