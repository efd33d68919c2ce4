import type { CellRange, Citation, Region, TextRange } from '#shared/service-api/conversations.ts';

/** The passage that a reference of an answer leads to, in every form by which a viewer may find it. */
export interface CitationTarget {
  /** New for each click, so that a passage that is shown already is shown again. */
  key: string;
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
}

export function citationTargetOf(citation: Citation, key: string, number: string): CitationTarget {
  return {
    key,
    number,
    documentId: citation.document_id,
    pageNumber: citation.page_number,
    quotes: citation.highlight_quotes ?? [],
    regions: citation.highlight_regions ?? [],
    textRanges: citation.text_ranges,
    cellRange: citation.cell_range,
  };
}

/** A click on a reference, until the passage is on view. */
export interface CitationNavigation {
  /** Raised when the user has gone elsewhere meanwhile. */
  signal: AbortSignal;
  /** Ends it, with an error when the passage cannot be shown. */
  settle(error?: Error): void;
  /** A view has taken it on; answers how to let go of it. */
  attach(): () => void;
}
