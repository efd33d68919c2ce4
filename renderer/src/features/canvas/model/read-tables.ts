/*
 * Adapts tables in two steps, before and after markup is parsed into nodes. The first step changes
 * the DOM in place: it limits spans, flattens cells and hides their inline styles from the parser.
 * The second works on the parsed nodes, where a font weight is still an attribute of the cell, and
 * turns it into marks of the text. Nodes are immutable, so this step returns new ones and reuses
 * those without changes.
 */
import { Fragment, type Mark, type Node } from '@tiptap/pm/model';
import { setCellStyleValue } from './cell-style.ts';
import { flattenCells } from './flatten-cells.ts';
import { hideCellStyles } from './table-nodes.ts';

/** Browsers let cells span no more columns. */
const MOST_COLUMNS = 1000;

/** Brings tables into a form that the editor can read without losing or moving any content. */
export function prepareTables(container: ParentNode & globalThis.Node): void {
  limitSpans(container);
  flattenCells(container);
  hideCellStyles(container);
}

function limitSpans(container: ParentNode): void {
  for (const cell of container.querySelectorAll<HTMLTableCellElement>('[colspan], [rowspan]')) {
    // Rows are counted within the parent of the row, such as a table body. In the second of three
    // rows, 3 - 1 = 2 are left. A cell without a row gets 0 - (-1) = 1.
    const row = cell.closest('tr');
    const rows = row?.parentElement?.children ?? [];
    const rowsLeft = rows.length - Array.from(rows).indexOf(row as Element);
    if (cell.colSpan > 1) cell.setAttribute('colspan', `${Math.min(cell.colSpan, MOST_COLUMNS)}`);
    else cell.removeAttribute('colspan');
    if (cell.rowSpan > 1) cell.setAttribute('rowspan', `${Math.min(cell.rowSpan, rowsLeft)}`);
    else cell.removeAttribute('rowspan');
  }
}

/** Replaces the font weight of a cell by bold or normal text in it. */
export function migrateCellFontWeight(node: Node): Node {
  return mapCells(node, (cell) => {
    // A missing weight becomes NaN, and the cell is returned as it is.
    const weight = Number(cell.attrs.canvasCellStyle?.fontWeight);
    if (!weight) return cell;
    const bold = cell.type.schema.marks.bold?.create() as Mark;
    // Without this, the weight would be applied again next time and override what was changed in
    // the text since.
    const canvasCellStyle = setCellStyleValue(cell.attrs.canvasCellStyle, 'fontWeight', null);
    // A weight of 700 adds the bold mark, and 400 removes it even from text that was bold itself.
    const content = mapTexts(cell.content, (text) =>
      text.mark(weight >= 600 ? bold.addToSet(text.marks) : bold.type.removeFromSet(text.marks)),
    );
    return cell.type.create({ ...cell.attrs, canvasCellStyle }, content, cell.marks);
  });
}

function mapCells(node: Node, change: (cell: Node) => Node): Node {
  // Matches header cells, too, whose role is "header_cell".
  if (node.type.spec.tableRole?.endsWith('cell')) return change(node);
  if (node.isTextblock || node.isLeaf) return node;
  const children = node.children.map((child) => mapCells(child, change));
  // Returning the same object tells the caller one level up that nothing changed here.
  return children.every((child, index) => child === node.child(index))
    ? node
    : node.copy(Fragment.from(children));
}

/**
 * Nodes other than text, such as hard breaks, are copied with their content mapped in turn.
 */
function mapTexts(content: Fragment, change: (text: Node) => Node): Fragment {
  return Fragment.from(
    content.content.map((node) => (node.isText ? change(node) : node.copy(mapTexts(node.content, change)))),
  );
}
