/*
 * Wraps quoted passages of a document in mark elements and takes them out again. The text nodes
 * are collected in document order and searched as a list of pieces, so a quote may run across
 * several elements and gets one mark for each piece.
 */
import { findQuotes } from '#shared/documents/quotes/find-quotes.ts';

/**
 * Text in these elements isn't part of what a reader sees on the page.
 */
const UNREAD = new Set(['SCRIPT', 'STYLE', 'TEMPLATE', 'NOSCRIPT', 'TITLE']);

/** Marks quotes in a document. Returns the marks, which `unmark` removes. */
export function markQuotes(document: Document, quotes: readonly string[]): HTMLElement[] {
  const texts: Text[] = [];
  const walker = document.createTreeWalker(document.documentElement, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) {
    const text = walker.currentNode as Text;
    if (!UNREAD.has(text.parentElement?.nodeName ?? '')) texts.push(text);
  }
  const ranges = findQuotes(
    texts.map(({ data }) => data),
    quotes,
  );
  // From the end, so that earlier offsets stay valid.
  const marks = ranges.toReversed().flatMap(({ piece, start, end }) => {
    const range = document.createRange();
    const text = texts[piece];
    if (!text) return [];
    range.setStart(text, start);
    range.setEnd(text, end);
    const mark = document.createElement('mark');
    mark.dataset.passage = '';
    // Each range stays within one text node, so it never cuts through an element, which would make
    // this call throw.
    range.surroundContents(mark);
    return [mark];
  });
  // Back in the order of the ranges, as callers scroll to the first mark.
  return marks.reverse();
}

/**
 * Marking "two" in "one two three" leaves three text nodes. Joining them again lets a later search
 * see the text whole.
 */
export function unmark(marks: readonly HTMLElement[]): void {
  for (const mark of marks) {
    const parent = mark.parentNode;
    mark.replaceWith(...mark.childNodes);
    parent?.normalize();
  }
}
