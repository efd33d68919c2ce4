import type { Editor } from '@tiptap/core';
import type { Transaction } from '@tiptap/pm/state';
import { TableMap } from '@tiptap/pm/tables';
import type { TableContext } from '../commands/table-context.ts';

interface TableDrag {
  move(event: PointerEvent): void;
  /** Called with the current position of the table, since the text before it may have changed. */
  release(tablePos: number): void;
  /** Called when the drag ends without effect. */
  cancel(): void;
}

/**
 * Follows the pointer from a press in a table to its release. Cancels the drag if the user does something else in the
 * text, or if the table gets other rows or columns. The returned function ends the drag without a call of `cancel`.
 */
export function dragTable(editor: Editor, { tablePos, map }: TableContext, drag: TableDrag): () => void {
  const listeners = new AbortController();
  let position = tablePos;

  const end = () => {
    listeners.abort();
    editor.off('transaction', follow);
  };
  const cancel = () => {
    end();
    drag.cancel();
  };
  const follow = ({ transaction }: { transaction: Transaction }) => {
    const { pos, deleted } = transaction.mapping.mapResult(position);
    position = pos;
    if (deleted || transaction.selectionSet || !isLike(map, transaction, pos)) cancel();
  };

  const on = <Type extends keyof WindowEventMap>(type: Type, react: (event: WindowEventMap[Type]) => void) =>
    window.addEventListener(type, react, { signal: listeners.signal, capture: true });
  editor.on('transaction', follow);
  on('pointermove', (event) => {
    event.preventDefault();
    drag.move(event);
  });
  on('pointerup', () => {
    end();
    drag.release(position);
  });
  on('pointercancel', cancel);
  // Without `capture`, which would also report each element that loses the focus.
  window.addEventListener('blur', cancel, { signal: listeners.signal });
  on('keydown', (event) => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    cancel();
  });
  return end;
}

function isLike({ width, height }: TableMap, { doc }: Transaction, position: number): boolean {
  const table = doc.nodeAt(position);
  if (table?.type.spec.tableRole !== 'table') return false;
  const map = TableMap.get(table);
  return map.width === width && map.height === height;
}
