/*
 * Settles which regions of a picture to mark for a citation. Regions that come with the citation
 * are used at once, and otherwise its quotes are searched by text recognition, which takes time.
 * Each change of picture or citation aborts the search before it, so a late answer can't replace a
 * newer one.
 */
import { useEffect, useState } from 'react';
import { areaLog } from '#shared/log/area-log.ts';
import type { Region } from '#shared/service-api/conversations.ts';
import type { CitationTarget } from '../passage/citation-target.ts';
import { findInImage } from './find-in-image.ts';

const log = areaLog('ImageDocumentViewer');

interface CitedRegions {
  /** Absent while the picture is being read for them. */
  regions?: readonly Region[];
  /**
   * True from the start of recognition on, not only once it has a result.
   */
  isRecognized: boolean;
}

/**
 * One shared object, so setting it again while it is already in place changes no state.
 */
const none: CitedRegions = { regions: [], isRecognized: false };

/** The cited regions of a picture: those of the citation, or found by text recognition. */
export function useCitedRegions(
  image: HTMLImageElement | undefined,
  citation: CitationTarget | undefined,
): CitedRegions {
  const [found, setFound] = useState<CitedRegions>(none);

  useEffect(() => {
    if (!image || !citation) {
      setFound(none);
      return;
    }
    const { regions, quotes } = citation;
    // With neither regions nor quotes there is nothing to search for, and the empty list stands as
    // the answer.
    if (regions.length > 0 || quotes.length === 0) {
      setFound({ regions, isRecognized: false });
      return;
    }
    const gone = new AbortController();
    // Drops the regions of the previous citation, which would otherwise stay marked while the
    // picture is read.
    setFound({ isRecognized: true });
    findInImage(image, quotes, gone.signal)
      .catch((error) => {
        // A search that was given up rejects as well, and that is no failure to log. A real one
        // ends as an empty list, the same as a quote that isn't found.
        if (!gone.signal.aborted) log.warn('이미지 문자 인식 실패', error);
        return [];
      })
      .then((regions) => {
        if (!gone.signal.aborted) setFound({ regions, isRecognized: true });
      });
    return () => gone.abort();
  }, [image, citation]);

  return found;
}
