import type { Attributes } from '@tiptap/core';
import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table';
import type { Node } from '@tiptap/pm/model';
import { type EditorState, Plugin, type Transaction } from '@tiptap/pm/state';
import { type CellStyle, parseCellStyle, readDeclarations, renderCellStyle } from './cell-style.ts';
import { columnWidthPercent, columnWidthsOf, readColumnWidths } from './column-widths.ts';
import { tableView } from './table-view.ts';

/** The flags of a cell, each with its attribute, its only value and its style. */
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

/** The value that a flag has if it is set. */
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

/**
 * Removes widths that no longer match the number of columns. They are never saved, so the saved canvas would seem to
 * have been changed by somebody else.
 */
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
    // Not used, since column widths are shares of the table's width.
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

/** The inline style of a cell, without what its flags add to it. */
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
 * Moves the styles of cells to another attribute while a document is read. Otherwise the editor would turn "italic" or
 * "line-through" into marks of the text in the cell.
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

/** An attribute called "style" would be set through the browser, which rewrites borders and colours. */
function asWritten(style: string): Record<string, string> {
  return { STYLE: style };
}
