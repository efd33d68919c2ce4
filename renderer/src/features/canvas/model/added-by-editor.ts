import type { Node } from '@tiptap/pm/model';
import { EditorState } from '@tiptap/pm/state';
import { fixTables } from '@tiptap/pm/tables';
import { readNodeId } from './node-ids.ts';

/**
 * Adds missing cells to the rows of tables. The editor would do so at its first change, which would look like an edit.
 */
export function fixedTables(doc: Node): Node {
  const fix = fixTables(EditorState.create({ doc }));
  return fix ? fix.doc : doc;
}

/** Leaves out the empty paragraphs that editors add at the end, but not those with an id from the service. */
export function withoutTrailingParagraphs(doc: Node): readonly Node[] {
  const { children } = doc;
  const last = children.findLastIndex(
    (block) => block.type.name !== 'paragraph' || block.childCount > 0 || readNodeId(block),
  );
  return children.slice(0, Math.max(last + 1, 1));
}
