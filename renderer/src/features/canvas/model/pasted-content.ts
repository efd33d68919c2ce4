import { Extension } from '@tiptap/core';
import { Fragment, type Node, Slice } from '@tiptap/pm/model';
import { type EditorState, Plugin, Selection, type Transaction } from '@tiptap/pm/state';
import { CellSelection, handlePaste as pasteCells } from '@tiptap/pm/tables';
import { isBlock } from './flatten-cells.ts';
import { migrateCellFontWeight, prepareTables } from './read-tables.ts';
import { unstyleTables } from './table-clipboard.ts';
import { readWordLists } from './word-lists.ts';

/** Prepares pasted content like a loaded canvas, so that it looks the same after the next save. */
export const pastedContent = Extension.create({
  name: 'pastedContent',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        transformPastedHTML(html) {
          // A template loads and runs nothing, and keeps table rows without a table.
          const template = document.createElement('template');
          template.innerHTML = html;
          unstyleTables(template.content);
          readWordLists(template.content);
          nestLists(template.content);
          removeClosingBreaks(template.content);
          alignCells(template.content);
          prepareTables(template.content);
          return template.innerHTML;
        },
        handlePaste(view, event, slice) {
          if (!pasteCells(view, event, slice)) return false;
          const { selection, tr } = view.state;
          // Pasted cells are selected, and the next key would empty them all.
          if (selection instanceof CellSelection) {
            const { pos, nodeAfter } = selection.$headCell;
            const end = tr.doc.resolve(pos + (nodeAfter?.nodeSize ?? 0) - 1);
            view.dispatch(tr.setSelection(Selection.near(end, -1)));
          }
          return true;
        },
        transformPasted: ({ content, openStart, openEnd }) =>
          new Slice(
            mapChildren(content, (node) => unstyleHeadings(migrateCellFontWeight(node))),
            openStart,
            openEnd,
          ),
      },
      appendTransaction: (transactions, _, state) =>
        transactions.some((transaction) => transaction.getMeta('paste')) ? breakLines(state) : null,
    }),
  ],
});

/** Many programs put a nested list beside the item that it belongs to, or into an otherwise empty list. */
function nestLists(container: ParentNode): void {
  for (const list of container.querySelectorAll(':is(ul, ol) > :is(ul, ol)')) {
    const outer = list.parentElement as Element;
    const item = list.previousElementSibling ?? outer.previousElementSibling?.lastElementChild;
    if (item?.nodeName === 'LI') item.append(list);
    else outer.before(list);
    if (outer.childElementCount === 0) outer.remove();
  }
}

/** The last line break in a block only gives an empty line its height. Here it would begin another line. */
function removeClosingBreaks(container: ParentNode): void {
  for (const lineBreak of container.querySelectorAll('br')) {
    if (neighbourOf(lineBreak, 'nextSibling')) continue;
    const isBetweenBlocks = [...(lineBreak.parentNode?.children ?? [])].some(isBlock);
    if (isBetweenBlocks && !neighbourOf(lineBreak, 'previousSibling')) {
      lineBreak.replaceWith(document.createElement('p'));
    } else lineBreak.remove();
  }
}

/** What comes before or after a node in the same line. */
function neighbourOf(
  start: globalThis.Node,
  side: 'previousSibling' | 'nextSibling',
): globalThis.Node | null {
  for (let node: globalThis.Node | null = start; node && !isBlock(node); node = node.parentNode) {
    let neighbour = node[side];
    while (neighbour && (neighbour instanceof Comment || /^[ \t\r\n\f]*$/.test(neighbour.nodeValue ?? '-'))) {
      neighbour = neighbour[side];
    }
    if (neighbour) return isBlock(neighbour) ? null : neighbour;
  }
  return null;
}

/** Word processors make their headings bold, which those of a canvas are anyway. */
function unstyleHeadings(node: Node): Node {
  if (node.type.name !== 'heading') {
    return node.isTextblock || node.isLeaf ? node : node.copy(mapChildren(node.content, unstyleHeadings));
  }
  const isBold = ({ isText, marks }: Node) => !isText || marks.some(({ type }) => type.name === 'bold');
  if (!node.children.every(isBold)) return node;
  return node.copy(
    mapChildren(node.content, (text) => text.mark(text.marks.filter(({ type }) => type.name !== 'bold'))),
  );
}

const mapChildren = ({ content }: Fragment, change: (node: Node) => Node) =>
  Fragment.from(content.map(change));

/** Word processors align the paragraphs in a cell. Here only the cell itself can be aligned. */
function alignCells(container: ParentNode): void {
  for (const cell of container.querySelectorAll<HTMLTableCellElement>('td, th')) {
    const paragraphs = [...cell.querySelectorAll('p')];
    const [align, ...others] = new Set(paragraphs.map(({ align, style }) => style.textAlign || align));
    if (align && others.length === 0 && !cell.style.textAlign) cell.align = align;
  }
}

/** Code that was pasted into other text gets hard breaks, since its lines would run together there. */
function breakLines({ doc, schema, tr }: EditorState): Transaction | null {
  doc.descendants((node, position, parent) => {
    if (!node.isText || parent?.type.spec.code) return;
    for (const { index } of (node.text ?? '').matchAll(/\n/g)) {
      const lineBreak = schema.nodes.hardBreak?.create(null, null, node.marks);
      if (lineBreak) tr.replaceWith(position + index, position + index + 1, lineBreak);
    }
  });
  return tr.docChanged ? tr : null;
}
