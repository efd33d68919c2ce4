import { useEffect, useState } from 'react';
import type { Region } from '#shared/service-api/conversations.ts';
import type { CitationTarget } from '../../page-values/citation-target.ts';
import type { PdfView } from './pdf-view.ts';

export interface FoundPassage {
  citation: CitationTarget;
  page: HTMLElement;
  /** Fractions of the page as it is first shown; none where the page alone is known. */
  regions: readonly Region[];
}

/** Finds what is cited, on its page or on those beside it. */
export function useCitedPassage(view: PdfView | undefined, citation: CitationTarget | undefined) {
  const [passage, setPassage] = useState<FoundPassage>();

  useEffect(() => {
    if (!view || !citation) {
      setPassage(undefined);
      return;
    }
    let isWanted = true;
    findPassage(view, citation).then(
      (found) => isWanted && setPassage(found),
      (error) => console.warn('[PdfDocumentViewer] 인용 위치 찾기 실패', error),
    );
    return () => {
      isWanted = false;
    };
  }, [view, citation]);

  return passage;
}

async function findPassage(view: PdfView, citation: CitationTarget): Promise<FoundPassage> {
  const { pageNumber, regions, quotes } = citation;
  const lastPage = view.getState().pagesCount;
  const own = Math.min(Math.max(1, pageNumber), lastPage);
  if (regions.length > 0) return { citation, page: await view.pageElement(own), regions };
  for (const number of [own, own + 1, own - 1]) {
    if (number < 1 || number > lastPage) continue;
    const found = await view.findOnPage(number, quotes);
    if (found.length > 0) return { citation, page: await view.pageElement(number), regions: found };
  }
  return { citation, page: await view.pageElement(own), regions: [] };
}
