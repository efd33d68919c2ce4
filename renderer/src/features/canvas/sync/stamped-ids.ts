import { Fragment, type Node } from '@tiptap/pm/model';
import { withoutTrailingParagraphs } from '../model/added-by-editor.ts';
import { nodeIdTypes } from '../model/node-ids.ts';

const ID = / data-nid="(\d+)"/g;

/**
 * Adds the ids from `stampedHtml` to the blocks without parsing it, which is quicker. Returns null if the two texts
 * differ in anything else, since it has to be parsed then.
 */
export function withStampedIds(doc: Node, html: string, stampedHtml: string): Node | null {
  if (html.replace(ID, '') !== stampedHtml.replace(ID, '')) return null;
  const ids = Array.from(stampedHtml.matchAll(ID), ([, id]) => Number(id));
  let last = 0;
  const stamp = (node: Node): Node => {
    if (node.isText) return node;
    const canvasNid = nodeIdTypes.includes(node.type.name) ? ids[last++] : undefined;
    const children = node.isTextblock ? node.children : node.children.map(stamp);
    const isSame = canvasNid === undefined || canvasNid === node.attrs.canvasNid;
    if (isSame && children.every((child, index) => child === node.child(index))) return node;
    return node.type.create(isSame ? node.attrs : { ...node.attrs, canvasNid }, children, node.marks);
  };
  const stamped = doc.copy(Fragment.from(withoutTrailingParagraphs(doc).map(stamp)));
  return last === ids.length ? stamped : null;
}
