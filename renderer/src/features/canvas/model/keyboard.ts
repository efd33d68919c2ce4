import { type Editor, Extension } from '@tiptap/core';
import { Plugin, Selection, TextSelection } from '@tiptap/pm/state';
import { CellSelection, cellAround, TableMap } from '@tiptap/pm/tables';

/** Pressed several times, the shortcut selects first the cell, then its table, then the document. */
export const tableSelectAllShortcut = Extension.create({
  name: 'tableSelectAllShortcut',
  addKeyboardShortcuts: () => ({ 'Mod-a': ({ editor }) => selectMoreOfTable(editor) }),
});

function selectMoreOfTable({ state, view }: Editor): boolean {
  const { selection, tr } = state;
  if (!(selection instanceof CellSelection)) {
    const cell = cellAround(selection.$from);
    if (!cell) return false;
    view.dispatch(tr.setSelection(CellSelection.create(state.doc, cell.pos)));
    return true;
  }
  const table = selection.$anchorCell.node(-1);
  const start = selection.$anchorCell.start(-1);
  const { map, width, height } = TableMap.get(table);
  const all = CellSelection.create(state.doc, start + (map[0] ?? 0), start + (map[width * height - 1] ?? 0));
  if (all.ranges.length === selection.ranges.length) return false;
  view.dispatch(tr.setSelection(all).scrollIntoView());
  return true;
}

/**
 * Backspace after a table, and Delete before one, would select the whole table, and the next letter would replace it.
 * So they move the caret into the table instead.
 */
export const besideTableShortcut = Extension.create({
  name: 'besideTableShortcut',
  addKeyboardShortcuts: () => ({
    Backspace: ({ editor }) => enterTable(editor, -1),
    Delete: ({ editor }) => enterTable(editor, 1),
  }),
});

function enterTable({ state, view }: Editor, direction: -1 | 1): boolean {
  const { selection, doc, tr } = state;
  const { $from, empty } = selection;
  const isAtEdge = $from.parentOffset === (direction < 0 ? 0 : $from.parent.content.size);
  if (!empty || !isAtEdge || $from.depth === 0) return false;
  const $edge = doc.resolve(direction < 0 ? $from.before() : $from.after());
  const beside = direction < 0 ? $edge.nodeBefore : $edge.nodeAfter;
  if (beside?.type.name !== 'table') return false;
  if ($from.parent.content.size === 0) tr.delete($from.before(), $from.after());
  const target = Selection.findFrom(tr.doc.resolve(tr.mapping.map($edge.pos)), direction, true);
  view.dispatch(tr.setSelection(target as Selection).scrollIntoView());
  return true;
}

/**
 * Keeps Tab in the text also where it can't indent anything, such as in the first item of a list: what people type next
 * would be lost elsewhere.
 */
export const canvasTabShortcut = Extension.create({
  name: 'canvasTabShortcut',
  // Asked after all other extensions.
  priority: 1,
  addKeyboardShortcuts: () => ({
    Tab({ editor }) {
      if (isInListText(editor)) editor.commands.sinkListItem('listItem');
      else if (!isInside(editor, 'taskItem') && isAtParagraphStart(editor))
        editor.commands.insertContent({ type: 'text', text: '    ' });
      return true;
    },
    'Shift-Tab'({ editor }) {
      if (isInListText(editor)) editor.commands.liftListItem('listItem');
      return true;
    },
  }),
});

/**
 * Tab indents text, so it leads to the controls around the text only after Escape. Until then the text keeps the focus:
 * people press Escape for other reasons, too, and go on writing.
 */
export const leaveTextShortcut = Extension.create({
  name: 'leaveTextShortcut',
  addProseMirrorPlugins() {
    let mayLeave = false;
    return [
      new Plugin({
        props: {
          handleDOMEvents: {
            keydown({ dom }, { key, isComposing }) {
              if (key === 'Shift') return false;
              const leaves = mayLeave && key === 'Tab';
              mayLeave = key === 'Escape' && !isComposing;
              if (leaves) startFrom(dom);
              return leaves;
            },
            mousedown() {
              mayLeave = false;
              return false;
            },
          },
        },
      }),
    ];
  },
});

/** Tab starts from what was clicked or focused last, such as a word of the text. Focusing the text makes it that. */
function startFrom(text: HTMLElement): void {
  text.blur();
  text.focus({ preventScroll: true });
}

const isInListText = (editor: Editor) => isInside(editor, 'listItem') && !isInside(editor, 'codeBlock');

/** Only the innermost item counts, since lists and task lists can contain each other. */
function isInside(editor: Editor, name: string): boolean {
  const { $from } = editor.state.selection;
  for (let depth = $from.depth; depth > 0; depth -= 1) {
    const { type } = $from.node(depth);
    if (type.name === name) return true;
    if (['listItem', 'taskItem'].includes(type.name)) return false;
  }
  return false;
}

function isAtParagraphStart({ state }: Editor): boolean {
  const { selection } = state;
  const { $from, empty } = selection;
  if (!(selection instanceof TextSelection) || !empty || $from.parentOffset > 0) return false;
  return $from.parent.type.name === 'paragraph' && !cellAround($from);
}
