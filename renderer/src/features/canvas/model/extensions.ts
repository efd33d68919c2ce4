import { type Extensions, getSchema } from '@tiptap/core';
import { HardBreak } from '@tiptap/extension-hard-break';
import { Image } from '@tiptap/extension-image';
import { TaskItem, TaskList } from '@tiptap/extension-list';
import StarterKit from '@tiptap/starter-kit';
import { canvasSearch } from '../find/search-plugin.ts';
import { tableRoom } from '../page/table-room.ts';
import { writingSpace } from '../page/writing-space.ts';
import { incomingPictures } from '../pictures/incoming-pictures.ts';
import {
  besideTableShortcut,
  canvasTabShortcut,
  leaveTextShortcut,
  tableSelectAllShortcut,
} from './keyboard.ts';
import { canvasNidAttributes } from './node-ids.ts';
import { pastedContent } from './pasted-content.ts';
import { tableClipboardStyle } from './table-clipboard.ts';
import { canvasTable, canvasTableCell, canvasTableHeader, canvasTableRow } from './table-nodes.ts';

/**
 * Everything that a canvas can contain. If several extensions of the same priority handle a key, the last one in this
 * list is asked first.
 */
export const canvasExtensions: Extensions = [
  StarterKit.configure({
    codeBlock: { enableTabIndentation: true, tabSize: 2 },
    link: { openOnClick: false },
    underline: false,
    hardBreak: false,
    undoRedo: false,
  }),
  HardBreak,
  canvasNidAttributes,
  canvasSearch,
  // Inline, so that cells and list items can contain pictures. Most pictures are stored as data URLs.
  Image.configure({ inline: true, allowBase64: true }),
  TaskList,
  TaskItem.configure({ nested: true }),
  canvasTable,
  canvasTableRow,
  canvasTableHeader,
  canvasTableCell,
  tableClipboardStyle,
  pastedContent,
  incomingPictures,
  tableRoom,
  writingSpace,
  tableSelectAllShortcut,
  besideTableShortcut,
  canvasTabShortcut,
  leaveTextShortcut,
];

/** For reading documents without an editor. */
export const canvasSchema = getSchema(canvasExtensions);
