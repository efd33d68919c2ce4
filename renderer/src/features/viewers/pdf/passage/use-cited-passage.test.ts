// @vitest-environment jsdom
import { renderHook, waitFor } from '@testing-library/react';
import { expect, test } from 'vitest';
import type { CitationTarget } from '../../passage/citation-target.ts';
import type { PdfView } from '../pdf-view.ts';
import { useCitedPassage } from './use-cited-passage.ts';

/**
 * There are no regions, so the quote must be looked for. Page 9 lies past the end and is taken as
 * page 3.
 */
const citation: CitationTarget = { key: '1', pageNumber: 9, quotes: ['a'], regions: [] };
const region = { x: 0, y: 0, width: 1, height: 1 };

/** Three pages; the passage is looked for on each as told. */
function viewOf(findOnPage: (page: number) => Promise<unknown>) {
  // The element at 0 only fills the place before page 1, so that ids equal page numbers.
  const pages = [0, 1, 2, 3].map((page) => Object.assign(document.createElement('i'), { id: `${page}` }));
  return {
    getState: () => ({ pagesCount: 3 }),
    pageElement: async (page: number) => pages[page],
    findOnPage,
    whenDrawn: async () => {},
    // Keeps the search from going on to read the page as a picture.
    isScanned: async () => false,
  } as unknown as PdfView;
}

// The search tries page 3, skips 4 as past the end, then tries 2. Without a find, or after an
// error, page 3 remains with no regions.
test.each([
  ['on the page before', async (page: number) => (page === 2 ? [region] : []), '2', [region]],
  ['nowhere', async () => [], '3', []],
  ['on a page that cannot be read', () => Promise.reject(new Error('broken')), '3', []],
])('a passage %s', async (_where, findOnPage, id, regions) => {
  const view = viewOf(findOnPage);
  const { result } = renderHook(() => useCitedPassage(view, citation));
  await waitFor(() => expect(result.current).toMatchObject({ page: { id }, regions }));
});
