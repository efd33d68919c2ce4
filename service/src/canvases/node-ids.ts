import { Parser } from 'htmlparser2';

/** The elements that get ids. Revisions and comparisons find them by these. */
const stamped = new Set(['p', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'blockquote', 'li', 'pre', 'hr', 'table']);
const attribute = /\sdata-nid(\s*=\s*("[^"]*"|'[^']*'|[^\s>]*))?/i;

export interface StampedHtml {
  content: string;
  /** The highest id that any block has had. */
  lastId: number;
}

/**
 * Gives every block an id of its own. Existing ids are kept, but if two blocks have the same one, the second gets
 * another.
 */
export function stampNodeIds(html: string, lastId = 0): StampedHtml {
  const tags: { start: number; end: number; id: number | undefined }[] = [];
  const known = new Set<number>();
  const parser = new Parser({
    onopentag(name, { 'data-nid': nid, 'data-type': type }, isImplied) {
      if (isImplied || !stamped.has(name) || type === 'taskItem') return;
      const id = /^[1-9]\d{0,14}$/.test(nid ?? '') && !known.has(Number(nid)) ? Number(nid) : undefined;
      if (id) known.add(id);
      tags.push({ start: parser.startIndex, end: parser.endIndex + 1, id });
    },
  });
  parser.end(html);

  let last = known.values().reduce((highest, id) => Math.max(highest, id), lastId);
  let result = '';
  let position = 0;
  for (const { start, end, id = ++last } of tags) {
    const tag = html.slice(start, end).replace(attribute, '');
    result += html.slice(position, start) + tag.replace(/^<\w+/, `$& data-nid="${id}"`);
    position = end;
  }
  return { content: result + html.slice(position), lastId: last };
}
