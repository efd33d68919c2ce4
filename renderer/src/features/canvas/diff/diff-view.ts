import type { CanvasDiffRow } from './diff-canvas.ts';

export interface DiffChangeCounts {
  inserted: number;
  deleted: number;
  changed: number;
}

export type DiffScope = 'nearby' | 'full';

export type DiffViewRow =
  { type: 'node'; id: string; node: CanvasDiffRow } | { type: 'hidden'; id: string; count: number };

/** How many rows are shown on each side of a change. */
const nearbyContextRows = 2;

/** Counts the changed blocks, and the changed cells of tables. */
export function countDiffChanges(rows: readonly CanvasDiffRow[]): DiffChangeCounts {
  const kinds = rows.flatMap((row) =>
    row.type === 'block' ? row.kind : row.rows.flat().map(({ kind }) => kind),
  );
  const count = (kind: string) => kinds.filter((each) => each === kind).length;
  return { inserted: count('insert'), deleted: count('delete'), changed: count('replace') };
}

export function isChangedDiffRow(row: CanvasDiffRow): boolean {
  if (row.type === 'block') return row.kind !== 'equal';
  return row.rows.some((cells) => cells.some(({ kind }) => kind !== 'equal'));
}

/** "nearby" hides the rows that are far from any change. */
export function selectDiffScope(rows: readonly CanvasDiffRow[], scope: DiffScope): DiffViewRow[] {
  const changes = rows.flatMap((row, index) => (isChangedDiffRow(row) ? index : []));
  const isAllShown = scope === 'full' || changes.length === 0;
  const near = new Set(
    changes.flatMap((index) =>
      Array.from({ length: 2 * nearbyContextRows + 1 }, (_, step) => index - nearbyContextRows + step),
    ),
  );
  const shown: DiffViewRow[] = [];
  let hiddenFrom = 0;
  const closeHidden = (end: number) => {
    const count = end - hiddenFrom;
    if (count > 0) shown.push({ type: 'hidden', id: `hidden:${hiddenFrom}:${count}`, count });
  };
  for (const [index, node] of rows.entries()) {
    if (!isAllShown && !near.has(index)) continue;
    closeHidden(index);
    hiddenFrom = index + 1;
    shown.push({ type: 'node', id: `${node.id}:${index}`, node });
  }
  closeHidden(rows.length);
  return shown;
}
