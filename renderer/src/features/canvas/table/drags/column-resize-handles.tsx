/*
 * Renders a button for each piece of a column boundary and lets the user drag it to resize the two
 * columns beside it. A press measures the table and hands the pointer to `dragTable`. While it
 * moves, the new widths are shown on the table element alone, and a release writes them to the
 * document as one undo step. Each way of ending the drag first puts the committed widths back on
 * the element, so that a preview can't outlast it.
 */
import type { Editor } from '@tiptap/core';
import { type PointerEvent, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Tooltip } from '#renderer/shared/components/popover/tooltip.tsx';
import { columnWidthsOf, evenColumnWidths } from '../../model/column-widths.ts';
import { showColumnWidths } from '../../model/table-view.ts';
import { beginUndoStep } from '../../sync/undo.ts';
import { getTableContext } from '../commands/table-context.ts';
import { resizeColumnPair } from '../commands/width-changes.ts';
import type { ResizeHandle } from '../measures/resize-handles.ts';
import { measureTable } from '../measures/table-geometry.ts';
import styles from './column-resize-handles.module.css';
import { dragTable } from './drag-table.ts';

const STILL_A_CLICK_PX = 2;

interface Props {
  editor: Editor;
  handles: readonly ResizeHandle[];
  /** Called when the table looks different, though the document has not changed yet. */
  onPreview(): void;
}

export function ColumnResizeHandles({ editor, handles, onPreview }: Props) {
  const { t } = useTranslation();
  const [dragged, setDragged] = useState<number | null>(null);
  const endRef = useRef(() => {});
  // Ends a running drag on unmount. The ref is read at that moment, so the function of the latest
  // press is called.
  useEffect(() => () => endRef.current(), []);

  const start = (press: PointerEvent, index: number) => {
    const context = getTableContext(editor);
    const geometry = context && measureTable(editor, context);
    if (press.button !== 0 || !geometry) return;
    const { element, box } = geometry;
    const committed = columnWidthsOf(context.table);
    const startWidths = committed ?? evenColumnWidths(context.map.width);
    // Stays null until the pointer has moved far enough, which lets `release` tell a click from a
    // drag.
    let widths: number[] | null = null;

    const finish = () => {
      endRef.current = () => {};
      showColumnWidths(element, committed);
      setDragged(null);
      onPreview();
    };
    const end = dragTable(editor, context, {
      move({ clientX }) {
        const deltaPx = clientX - press.clientX;
        // The threshold applies up to the first real movement. After that, the boundary also
        // follows the pointer back to within 2 pixels of the press.
        if (!widths && Math.abs(deltaPx) <= STILL_A_CLICK_PX) return;
        // Counts from the widths at the press, not from the last preview, so rounding and limits
        // don't add up over many moves.
        widths = resizeColumnPair({ widths: startWidths, leftIndex: index, deltaPx, tableWidth: box.width });
        // The document changes only on release, so that there is a single edit to undo and to save.
        showColumnWidths(element, widths);
        onPreview();
      },
      release(tablePos) {
        finish();
        if (!widths) return;
        // Doesn't scroll to the caret, which may be far away.
        const { view } = editor;
        // Uses the position passed to `release`, as `context.tablePos` may be outdated by now.
        view.dispatch(beginUndoStep(view.state.tr.setNodeAttribute(tablePos, 'canvasColWidths', widths)));
        view.focus();
      },
      cancel: finish,
    });
    // Restores the element without setting state or calling `onPreview`, since the component is
    // going away.
    endRef.current = () => {
      end();
      showColumnWidths(element, committed);
    };
    setDragged(index);
  };

  // Merged cells can split a boundary into several handles with the same `index`, so the key needs
  // `top` as well.
  return handles.map(({ index, ...place }) => (
    <Tooltip
      key={`${index} ${place.top}`}
      content={t('canvas.table.resizeColumn')}
      placement="bottom"
      describes={false}
    >
      <button
        type="button"
        tabIndex={-1}
        aria-label={t('canvas.table.resizeColumn')}
        className={styles.handle}
        data-dragged={dragged === index}
        style={place}
        onMouseDown={(event) => event.preventDefault()}
        onPointerDown={(event) => start(event, index)}
      />
    </Tooltip>
  ));
}
