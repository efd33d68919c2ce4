// @vitest-environment jsdom
import { globSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { readWebPage } from '#service/processing/readers/web-page.ts';
import { makeInertDocument } from './inert-document.ts';
import { markQuotes, unmark } from './mark-quotes.ts';

/**
 * Marks cover pieces of text nodes, so the spaces and punctuation between them may differ from the
 * quote. "Art. 5, b" becomes "Art5b" on both sides.
 */
const letters = (text = '') => text.replace(/[^\p{L}\p{N}]/gu, '');

test.each(globSync('service/samples/**/*.html'))(
  'every passage that an answer may cite is marked, and the page is as before afterwards: %s',
  (path) => {
    const source = readFileSync(path, 'utf8');
    const page = new DOMParser().parseFromString(makeInertDocument(source), 'text/html');
    const before = page.body.innerHTML;
    // A passage without quotes of its own is looked up by its whole text.
    for (const { text, quotes = [text] } of readWebPage(source)) {
      const marks = markQuotes(page, quotes);
      expect(letters(marks.map(({ textContent }) => textContent).join(''))).toBe(letters(quotes.join('')));
      unmark(marks);
    }
    // All passages use the same page one after another, so a mark left behind by one of them would
    // show here.
    expect(page.body.innerHTML).toBe(before);
  },
);
