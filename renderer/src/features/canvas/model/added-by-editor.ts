import type { Node } from '@tiptap/pm/model';
import { EditorState } from '@tiptap/pm/state';
import { fixTables } from '@tiptap/pm/tables';
import { readNodeId } from './node-ids.ts';

/** The editor completes rows that lack cells at its first change. Done here, loading a canvas changes nothing. */
export function fixedTables(doc: Node): Node {
  const fix = fixTables(EditorState.create({ doc }));
  return fix ? fix.doc : doc;
}

/** Empty paragraphs at the end come and go with the editor; those that the service knows stay. */
export function withoutTrailingParagraphs(doc: Node): readonly Node[] {
  const { children } = doc;
  const last = children.findLastIndex(
    (block) => block.type.name !== 'paragraph' || block.childCount > 0 || readNodeId(block),
  );
  return children.slice(0, Math.max(last + 1, 1));
}
