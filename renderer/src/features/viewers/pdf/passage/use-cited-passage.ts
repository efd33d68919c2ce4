/*
 * Looks for a cited passage in a PDF and hands the results to React one by one. Regions that come
 * with the citation are taken as they are; otherwise the quotes are looked for on the cited page
 * and its neighbours, and a scanned page is read as a picture last. Each result replaces the one
 * before, and a change of view or citation aborts the search.
 */
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { useEffect, useState } from 'react';
import { areaLog } from '#shared/log/area-log.ts';
import type { Region } from '#shared/service-api/conversations.ts';
import { findInImage } from '../../image/find-in-image.ts';
import type { CitationTarget } from '../../passage/citation-target.ts';
import { drawPage } from '../draw-page.ts';
import type { PdfView } from '../pdf-view.ts';

const log = areaLog('PdfDocumentViewer');

export interface FoundPassage {
  citation: CitationTarget;
  page: HTMLElement;
  /** Fractions of the page as it is first shown; none where the page alone is known. */
  regions: readonly Region[];
  /** The page is a picture, and being read for the passage. */
  isBeingRead?: boolean;
}

/** Finds what is cited, on its page or on those beside it. */
export function useCitedPassage(view: PdfView | undefined, citation: CitationTarget | undefined) {
  const [passage, setPassage] = useState<FoundPassage>();

  useEffect(() => {
    if (!view || !citation) {
      setPassage(undefined);
      return;
    }
    const gone = new AbortController();
    const show = async () => {
      for await (const found of findPassage(view, citation, gone.signal)) {
        await view.whenDrawn();
        // Checked after the waiting, during which the citation may have changed; an old result
        // would otherwise replace a newer one.
        if (gone.signal.aborted) return;
        setPassage(found);
      }
    };
    void show();
    return () => gone.abort();
  }, [view, citation]);

  return passage;
}

/** The result so far. If a page can't be read, it is only the page. */
async function* findPassage(
  view: PdfView,
  citation: CitationTarget,
  signal: AbortSignal,
): AsyncGenerator<FoundPassage> {
  // Kept within the document: in a file of 3 pages, 9 becomes 3 and 0 becomes 1.
  const pageNumber = Math.min(Math.max(1, citation.pageNumber), view.getState().pagesCount);
  const page = await view.pageElement(pageNumber);
  try {
    // A result found on a neighbour brings its own page, which replaces the cited one in the
    // spread.
    for await (const found of findRegions(view, citation, pageNumber, signal))
      yield { citation, page, ...found };
  } catch (error) {
    if (signal.aborted) return;
    log.warn('인용 위치 찾기 실패', error);
    yield { citation, page, regions: [] };
  }
}

async function* findRegions(
  view: PdfView,
  { regions, quotes }: CitationTarget,
  own: number,
  signal: AbortSignal,
): AsyncGenerator<Partial<FoundPassage> & Pick<FoundPassage, 'regions'>> {
  if (regions.length > 0) {
    yield { regions };
    return;
  }
  // The next page is tried before the previous one, and the first find ends the search.
  for (const number of [own, own + 1, own - 1]) {
    if (number < 1 || number > view.getState().pagesCount) continue;
    const found = await view.findOnPage(number, quotes);
    if (found.length === 0) continue;
    yield { page: await view.pageElement(number), regions: found };
    return;
  }
  // Only the cited page is considered for reading as a picture, not its neighbours.
  if (!(await view.isScanned(own))) {
    yield { regions: [] };
    return;
  }
  // Shows the page while the slow reading runs. The next result lacks the mark, which ends that
  // state.
  yield { regions: [], isBeingRead: true };
  yield { regions: await readScannedPage(view.pdf, own, quotes, signal) };
}

async function readScannedPage(
  pdf: PDFDocumentProxy,
  pageNumber: number,
  quotes: readonly string[],
  signal: AbortSignal,
): Promise<Region[]> {
  const address = URL.createObjectURL(await drawPage(pdf, pageNumber));
  try {
    const image = new Image();
    image.src = address;
    await image.decode();
    // Without `await`, the address would be released while the search still runs, and its errors
    // would bypass the `catch` below.
    return await findInImage(image, quotes, signal);
  } catch (error) {
    if (!signal.aborted) log.warn('스캔한 쪽의 문자 인식 실패', error);
    return [];
  } finally {
    URL.revokeObjectURL(address);
  }
}
