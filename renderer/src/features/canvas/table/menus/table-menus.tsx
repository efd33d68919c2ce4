/*
 * Renders the controls around the current table: a bar above the column, an upright bar to the
 * left of the row, and the menu of the cells. Positions and indexes come from `anchors`, and each
 * bar works out its corner from its own measured size. The grips have two uses: a press may begin
 * a drag through `useTableMoveDrag`, and a click selects the column or row unless that drag has
 * used it up. While a drag has an overlay, its ghost and drop line are drawn in the document body,
 * outside the bars.
 */
import type { Editor } from '@tiptap/core';
import { deleteRow } from '@tiptap/pm/tables';
import {
  BetweenHorizontalStart,
  BetweenVerticalStart,
  GripHorizontal,
  GripVertical,
  Trash2,
} from 'lucide-react';
import { createPortal } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#renderer/shared/components/controls/icon-button.tsx';
import {
  addColumnRight,
  addRowBelow,
  deleteTableColumn,
  selectTableColumn,
  selectTableRow,
} from '../commands/columns-and-rows.ts';
import { runAsStep } from '../commands/run-as-step.ts';
import { useTableMoveDrag } from '../drags/use-table-move-drag.ts';
import type { TableMenuAnchors } from '../measures/table-menu-anchors.ts';
import { CellMenu } from './cell-menu.tsx';
import { FloatingBar } from './floating-bar.tsx';
import styles from './table-menus.module.css';

/**
 * Distance between a bar and its anchor. With a column anchor at 100 and a bar 28 high, the bar
 * begins at 100 - 8 - 28 = 64.
 */
const GAP = 8;
/**
 * The row bar turns slim when less than 36 pixels lie between the left edge of the viewport and
 * the row anchor. With the edge at 30, an anchor at 60 leaves 30 and gives the slim bar, while one
 * at 66 leaves exactly 36 and keeps the normal bar.
 */
const ROOM_FOR_ROW_BAR = 28 + GAP;

interface Props {
  editor: Editor;
  anchors: TableMenuAnchors;
}

/** The bars around the table that contains the selection, for its column, its row and its cells. */
export function TableMenus({ editor, anchors }: Props) {
  const { t } = useTranslation();
  // Both grips share this one drag state, so there is a single overlay for columns and rows.
  const drag = useTableMoveDrag(editor);
  const { column, row, viewport } = anchors;
  // Wraps the click handler of a grip. The browser can send a click after the pointer is released
  // at the end of a drag, and that click must not select anything. The check has to run on each
  // click, since it also uses up the suppression, so that the next real click selects again.
  const selectUnlessMoved = (select: () => boolean) => () => {
    if (!drag.consumeSuppressedClick()) select();
  };
  return (
    <>
      <FloatingBar
        viewport={viewport}
        place={({ height }) => ({ left: column.anchorX, top: column.anchorY - GAP - height })}
      >
        <IconButton
          label={t('canvas.table.selectColumn')}
          icon={<GripHorizontal size={14} />}
          className={styles.grip}
          onPointerDown={(press) => drag.startColumnDrag(press, column.index)}
          onClick={selectUnlessMoved(() => selectTableColumn(editor, column.index))}
        />
        <IconButton
          label={t(column.canAddColumn ? 'canvas.table.addColumnAfter' : 'canvas.table.addColumnDisabled')}
          icon={<BetweenVerticalStart size={14} />}
          disabled={!column.canAddColumn}
          onClick={() => addColumnRight(editor)}
        />
        <IconButton
          label={t('canvas.table.deleteColumn')}
          icon={<Trash2 size={14} />}
          className={styles.danger}
          onClick={() => deleteTableColumn(editor)}
        />
      </FloatingBar>
      <FloatingBar
        viewport={viewport}
        place={({ width }) => ({ left: row.anchorX - GAP - width, top: row.anchorY })}
        // If the margin of the page is narrow, a slimmer bar keeps the text of the first column visible.
        className={`${styles.upright} ${row.anchorX - viewport.left < ROOM_FOR_ROW_BAR ? styles.slim : ''}`}
      >
        <IconButton
          label={t('canvas.table.selectRow')}
          icon={<GripVertical size={14} />}
          className={styles.grip}
          onPointerDown={(press) => drag.startRowDrag(press, row.index)}
          onClick={selectUnlessMoved(() => selectTableRow(editor, row.index))}
        />
        <IconButton
          label={t('canvas.table.addRowAfter')}
          icon={<BetweenHorizontalStart size={14} />}
          onClick={() => addRowBelow(editor)}
        />
        <IconButton
          label={t('canvas.table.deleteRow')}
          icon={<Trash2 size={14} />}
          className={styles.danger}
          onClick={() => runAsStep(editor, deleteRow)}
        />
      </FloatingBar>
      <CellMenu editor={editor} anchors={anchors} />
      {drag.overlay &&
        createPortal(
          <>
            <div className={styles.ghost} style={drag.overlay.box} />
            <div className={styles.drop} style={drag.overlay.line} />
          </>,
          document.body,
        )}
    </>
  );
}
