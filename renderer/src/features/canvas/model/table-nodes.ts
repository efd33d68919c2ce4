import type { Attributes } from '@tiptap/core';
import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table';
import type { Node } from '@tiptap/pm/model';
import { type EditorState, Plugin, type Transaction } from '@tiptap/pm/state';
import { type CellStyle, parseCellStyle, readDeclarations, renderCellStyle } from './cell-style.ts';
import { columnWidthPercent, columnWidthsOf, readColumnWidths } from './column-widths.ts';
import { tableView } from './table-view.ts';

/** Each flag of a cell with the one value that it can have, and how that looks. */
const tableFlagAttributes = {
  canvasHeaderAlign: ['data-canvas-header-align', 'center', 'text-align: center'],
  canvasHeaderBackground: ['data-canvas-header-background', 'gray', 'background-color: #f9fafb'],
  canvasHeaderBorderBottom: [
    'data-canvas-header-border-bottom',
    'strong',
    'border-bottom: 2px solid #9ca3af',
  ],
  canvasFirstColumnBackground: ['data-canvas-first-column-background', 'gray', 'background-color: #f9fafb'],
  canvasFirstColumnBorderRight: [
    'data-canvas-first-column-border-right',
    'strong',
    'border-right: 2px solid #9ca3af',
  ],
} as const;

const HIDDEN_STYLE = 'data-canvas-cell-style';
const TABLE_STYLE = 'width: 100%; table-layout: fixed; border-collapse: collapse;';

export type TableFlag = keyof typeof tableFlagAttributes;

/** The value of a flag that is set. */
export function tableFlagValue(flag: TableFlag): string {
  return tableFlagAttributes[flag][1];
}

export const canvasTable = Table.extend({
  addAttributes: () => ({
    canvasColWidths: {
      default: null,
      parseHTML: readColumnWidths,
      rendered: false,
    },
  }),
  renderHTML({ node, HTMLAttributes }) {
    const widths = columnWidthsOf(node);
    const attributes = {
      ...HTMLAttributes,
      ...asWritten(TABLE_STYLE),
      ...(widths && { 'data-canvas-col-widths': widths.join(',') }),
    };
    const body = ['tbody', 0] as const;
    if (!widths) return ['table', attributes, body];
    const columns = widths.map((width) => ['col', asWritten(`width: ${columnWidthPercent(width)}`)]);
    return ['table', attributes, ['colgroup', {}, ...columns], body];
  },
  addNodeView: () => tableView,
  addProseMirrorPlugins() {
    return [...(this.parent?.() ?? []), new Plugin({ appendTransaction: dropOutdatedWidths })];
  },
}).configure({ resizable: false, renderWrapper: false });

/** Widths that don't fit the columns any more are never written. They would come back as a change made elsewhere. */
function dropOutdatedWidths(
  _: readonly Transaction[],
  { doc: before }: EditorState,
  { doc, tr }: EditorState,
): Transaction | null {
  if (doc === before) return null;
  doc.forEach((block, start, index) => {
    if (block === before.maybeChild(index)) return;
    const check = (node: Node, position: number) => {
      if (node.type.name !== 'table') return;
      if (node.attrs.canvasColWidths && !columnWidthsOf(node)) {
        tr.setNodeAttribute(position, 'canvasColWidths', null);
      }
    };
    check(block, start);
    block.descendants((node, offset) => check(node, start + 1 + offset));
  });
  return tr.docChanged ? tr : null;
}

export const canvasTableRow = TableRow;

const content = 'paragraph+';

export const canvasTableHeader = TableHeader.extend({
  content,
  addAttributes() {
    return cellAttributes(this.parent?.());
  },
  renderHTML(properties) {
    return withStyleAsWritten(this.parent?.(properties) as CellOutput);
  },
});

export const canvasTableCell = TableCell.extend({
  content,
  addAttributes() {
    return cellAttributes(this.parent?.());
  },
  renderHTML(properties) {
    return withStyleAsWritten(this.parent?.(properties) as CellOutput);
  },
});

type CellOutput = readonly [tag: string, attributes: Record<string, string>, content: 0];

function withStyleAsWritten([tag, { style, ...attributes }, content]: CellOutput): CellOutput {
  return [tag, style ? { ...attributes, ...asWritten(style) } : attributes, content];
}

function cellAttributes(inherited: Attributes = {}): Attributes {
  const flags = Object.entries(tableFlagAttributes).map(([flag, [attribute, value, style]]) => [
    flag,
    {
      default: null,
      parseHTML: (cell: HTMLElement) => (cell.getAttribute(attribute) === value ? value : null),
      renderHTML: (attrs: Record<string, unknown>) =>
        attrs[flag] === value ? { [attribute]: value, style } : {},
    },
  ]);
  const { align } = inherited;
  return {
    ...inherited,
    // Columns have shares of the table's width, not pixels of their own.
    colwidth: { default: null, parseHTML: () => null, rendered: false },
    align: {
      ...align,
      parseHTML(cell: HTMLElement) {
        const declared = readDeclarations(ownStyle(cell)).get('text-align') ?? cell.getAttribute('align');
        return ['left', 'center', 'right'].find((each) => each === declared?.toLowerCase()) ?? null;
      },
    },
    ...Object.fromEntries(flags),
    canvasCellStyle: {
      default: null,
      parseHTML: (cell: HTMLElement) => parseCellStyle(ownStyle(cell)),
      renderHTML: ({ canvasCellStyle }: { canvasCellStyle?: CellStyle | null }) => {
        const style = renderCellStyle(canvasCellStyle ?? null);
        return style ? { style } : {};
      },
    },
  };
}

/** What the flags of a cell write is no style of its own. */
function ownStyle(cell: HTMLElement): string {
  const written = Object.values(tableFlagAttributes)
    .filter(([attribute, value]) => cell.getAttribute(attribute) === value)
    .map(([, , style]) => style as string);
  const declarations = [...readDeclarations(inlineStyle(cell))];
  return declarations
    .map(([property, value]) => `${property}: ${value}`)
    .filter((declaration) => !written.includes(declaration))
    .join('; ');
}

/**
 * The style of a cell is the cell's alone, but the editor would take "italic" or "line-through" for marks of the text
 * in it. So the style waits in an attribute of its own while a document is read.
 */
export function hideCellStyles(container: ParentNode): void {
  for (const cell of container.querySelectorAll<HTMLElement>('td[style], th[style]')) {
    cell.setAttribute(HIDDEN_STYLE, inlineStyle(cell));
    cell.removeAttribute('style');
  }
}

function inlineStyle(cell: HTMLElement): string {
  return cell.getAttribute(HIDDEN_STYLE) ?? cell.getAttribute('style') ?? '';
}

/** The editor's "style" goes through the browser, which writes borders and colours in other words. */
function asWritten(style: string): Record<string, string> {
  return { STYLE: style };
}
