import { type RefObject, useCallback, useEffect, useState } from 'react';
import { areaLog } from '#shared/log/area-log.ts';
import { createRenderingReader, type Rendering } from '../rendering/rendering-reader.ts';
import { openPdf } from './engine/open-pdf.ts';
import { PdfView } from './pdf-view.ts';

const log = areaLog('PdfDocumentViewer');

/** Opens the rendering in the container. After a failure it can be opened again. */
export function usePdfView(
  containerRef: RefObject<HTMLDivElement | null>,
  { renderUrl, renewRenderUrl }: Rendering,
) {
  const [view, setView] = useState<PdfView>();
  const [error, setError] = useState<Error>();
  const [attempt, setAttempt] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt is one more
  useEffect(() => {
    const closing = new AbortController();
    let opened: PdfView | undefined;
    setError(undefined);
    openPdf(createRenderingReader({ renderUrl, renewRenderUrl }), closing.signal)
      .then(async (pdf) => {
        if (closing.signal.aborted || !containerRef.current) return;
        opened = new PdfView(containerRef.current, pdf);
        await opened.isReady;
        if (!closing.signal.aborted) setView(opened);
      })
      .catch((reason) => {
        if (closing.signal.aborted) return;
        // The library throws objects that the log would show as "[object Object]".
        log.warn('PDF 로드 실패', String(reason));
        setError(reason instanceof Error ? reason : new Error(String(reason)));
      });
    return () => {
      setView(undefined);
      opened?.close();
      closing.abort();
    };
  }, [containerRef, renderUrl, renewRenderUrl, attempt]);

  const retry = useCallback(() => setAttempt((count) => count + 1), []);
  return { view, error, retry };
}
