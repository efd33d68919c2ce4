import { type Editor, getMarkRange } from '@tiptap/core';

/** What the link form edits: the link that contains the whole selection, or else the selection itself. */
export interface LinkContext {
  from: number;
  to: number;
  isEmpty: boolean;
  isLinked: boolean;
  selectedText: string;
  linkUrl: string;
}

export function getLinkContext({ state: { doc, selection, schema } }: Editor): LinkContext {
  const { from, to, empty } = selection;
  const textBetween = (start: number, end: number) => doc.textBetween(start, end, '\n', ' ').trim();
  const type = schema.marks.link;
  const range = type && getMarkRange(doc.resolve(from), type);
  let linkUrl = '';
  if (type && range && range.from <= from && to <= range.to) {
    doc.nodesBetween(range.from, range.to, ({ marks }) => {
      linkUrl = type.isInSet(marks)?.attrs.href || linkUrl;
    });
  }
  if (!range || !linkUrl) {
    return { from, to, isEmpty: empty, isLinked: false, selectedText: textBetween(from, to), linkUrl: '' };
  }
  return {
    ...range,
    isEmpty: false,
    isLinked: true,
    selectedText: textBetween(range.from, range.to),
    linkUrl,
  };
}

/** Adds "https://" to an address without a scheme. */
export function normaliseLinkUrl(text: string): string {
  const url = text.trim();
  return url === '' || /^[a-z][a-z0-9+.-]*:/i.test(url) ? url : `https://${url}`;
}
