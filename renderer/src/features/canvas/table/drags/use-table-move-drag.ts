/*
 * Lets the user drag a column or row to another place, and provides the overlay to draw meanwhile.
 * A press starts `dragTable`, each move finds the nearest column or row and redraws the overlay,
 * and a release calls `moveColumn` or `moveRow`. The document stays unchanged until then. A
 * completed move also sets a flag, which the click handler is expected to query through
 * `consumeSuppressedClick`, as the browser may send a click after the release.
 */
import type { Editor } from '@tiptap/core';
import { type PointerEvent, useEffect, useRef, useState } from 'react';
import { type Axis, moveColumn, moveRow } from '../commands/move.ts';
import { getTableContext } from '../commands/table-context.ts';
import { geometryOf, measureTable, type TableGeometry } from '../measures/table-geometry.ts';
import { dragTable } from './drag-table.ts';

const STILL_A_CLICK_PX = 4;
const DROP_LINE_PX = 4;

interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** Drawn over the window: the column or row being moved, and a line where it would go. */
export interface DragOverlay {
  box: Box;
  line: Box;
}

export interface TableMoveDrag {
  startColumnDrag(press: PointerEvent, index: number): void;
  startRowDrag(press: PointerEvent, index: number): void;
  /** Whether the click is only the end of a drag, and must be ignored. */
  consumeSuppressedClick(): boolean;
  overlay: DragOverlay | null;
}

export function useTableMoveDrag(editor: Editor): TableMoveDrag {
  const [overlay, setOverlay] = useState<DragOverlay | null>(null);
  const endRef = useRef(() => {});
  const isClickSuppressedRef = useRef(false);
  useEffect(() => () => endRef.current(), []);

  const start = (axis: Axis, press: PointerEvent, from: number) => {
    const context = getTableContext(editor);
    const geometry = context && measureTable(editor, context);
    if (press.button !== 0 || !geometry) return;
    // Ends an earlier drag, so that two of them never follow the pointer together. After a drag
    // that is already over, this has no effect.
    endRef.current();
    const { element } = geometry;
    const finish = () => setOverlay(null);
    let to = from;
    let isMoved = false;
    setOverlay(overlayOf(axis, geometry, { from, to, x: 0, y: 0 }));
    endRef.current = dragTable(editor, context, {
      move({ clientX, clientY }) {
        const [x, y] = [clientX - press.clientX, clientY - press.clientY];
        // Once the threshold is passed, the press counts as a drag, even if the pointer returns to
        // where it began.
        isMoved ||= Math.hypot(x, y) > STILL_A_CLICK_PX;
        // The table may have been scrolled in the meantime.
        const now = geometryOf(element);
        to = nearest(
          axis === 'column' ? now.columnEdges : now.rowEdges,
          axis === 'column' ? clientX : clientY,
        );
        setOverlay(overlayOf(axis, now, { from, to, x, y }));
      },
      release(tablePos) {
        finish();
        // A press without real movement leaves the flag alone, so its click still works.
        if (!isMoved || to === from) return;
        isClickSuppressedRef.current = true;
        // If no click follows, the flag must not swallow a later one. The timeout runs after the
        // events of this release.
        setTimeout(() => {
          isClickSuppressedRef.current = false;
        });
        // Nothing moves if a merged cell joins `from` and `to`, as `orderAfter` then returns null.
        (axis === 'column' ? moveColumn : moveRow)(editor, { from, to, tablePos });
      },
      cancel: finish,
    });
  };

  return {
    startColumnDrag: (press, index) => start('column', press, index),
    startRowDrag: (press, index) => start('row', press, index),
    consumeSuppressedClick() {
      const isSuppressed = isClickSuppressedRef.current;
      // Reading the flag resets it, so one drag suppresses one click at most.
      isClickSuppressedRef.current = false;
      return isSuppressed;
    },
    overlay,
  };
}

/** The index of the column or row whose middle is nearest. If two are equally near, the first one. */
export function nearest(edges: readonly number[], place: number): number {
  // There is one more edge than there are columns or rows, so `slice(1)` pairs each end with the
  // start at the same index. The edges [0, 100, 300] have the middles 50 and 200. A place of 120
  // is 70 and 80 away, which gives index 0. At 125 both are 75 away, and `indexOf` takes the
  // first.
  const distances = edges
    .slice(1)
    .map((end, index) => Math.abs((end + (edges[index] as number)) / 2 - place));
  return distances.indexOf(Math.min(...distances));
}

interface Movement {
  from: number;
  to: number;
  x: number;
  y: number;
}

function overlayOf(
  axis: Axis,
  { box: { left, top, width, height }, columnEdges, rowEdges }: TableGeometry,
  { from, to, x, y }: Movement,
): DragOverlay {
  const edges = axis === 'column' ? columnEdges : rowEdges;
  const [start, end] = [edges[from] as number, edges[from + 1] as number];
  // The line marks the far edge of the target when moving forward and the near edge when moving
  // back, matching where `orderAfter` inserts. With the edges [0, 100, 300], moving 0 to 1 gives
  // 300 - 2 = 298, which centres the line on the edge.
  const drop = (edges[to > from ? to + 1 : to] as number) - DROP_LINE_PX / 2;
  return axis === 'column'
    ? {
        box: { left: start + x, top: top + y, width: end - start, height },
        line: { left: drop, top, width: DROP_LINE_PX, height },
      }
    : {
        box: { left: left + x, top: start + y, width, height: end - start },
        line: { left, top: drop, width, height: DROP_LINE_PX },
      };
}
