import type { CellRange } from '#shared/service-api/cell-range.ts';
import type { Citation, CitedPlace, Region, TextRange } from '#shared/service-api/conversations.ts';

/** The passage of a clicked reference, with everything that viewers need to find it. */
export interface CitationTarget {
  /** New for each click, so that a passage that is shown already is shown again. */
  key: string;
  refId?: string;
  /** The document that was cited. By now its path may hold another one. */
  documentId?: number;
  /** The reference's number in its answer, which the bookmark beside the passage bears, too. */
  number?: string;
  /** From 1, in the rendered document. */
  pageNumber: number;
  quotes: readonly string[];
  regions: readonly Region[];
  textRanges?: readonly TextRange[];
  cellRange?: CellRange;
  /** Where the passage stands at several places: all of them, and the one that is shown. */
  places?: readonly CitedPlace[];
  place?: number;
}

export function citationTargetOf(citation: Citation, key: string, number: string): CitationTarget {
  return {
    key,
    number,
    refId: citation.ref_id,
    documentId: citation.document_id,
    ...passageAt(citation),
    ...(citation.places && { places: citation.places, place: 0 }),
  };
}

/** Shows another one of the places. */
export function atPlace(target: CitationTarget, place: number): CitationTarget {
  const chosen = target.places?.[place];
  return chosen ? { ...target, ...passageAt(chosen), place, key: `${target.key}:${place}` } : target;
}

function passageAt(place: CitedPlace) {
  return {
    pageNumber: place.page_number,
    quotes: place.highlight_quotes ?? [],
    regions: place.highlight_regions ?? [],
    textRanges: place.text_ranges,
    cellRange: place.cell_range,
  };
}

/** A click on a reference, until the passage is on view. */
export interface CitationNavigation {
  /** Raised when the user has gone elsewhere meanwhile. */
  signal: AbortSignal;
  /** Reports the result, with an error if the passage can't be shown. */
  settle(error?: Error): void;
  /** Called by the view that handles it. Returns a function that gives it up. */
  attach(): () => void;
}
