import { useVirtualizer } from '@tanstack/react-virtual';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { useEffect, useRef, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { areaLog } from '#shared/log/area-log.ts';
import type { PdfView } from './pdf-view.ts';
import styles from './thumbnails.module.css';

const log = areaLog('PdfDocumentViewer');

const WIDTH = 88;
const ROW = 148;

/** Thumbnails of all pages. */
export function Thumbnails({ view }: { view: PdfView }) {
  const { t } = useTranslation('viewers');
  const { pageNumber, pagesCount } = useSyncExternalStore(view.subscribe, view.getState);
  const listRef = useRef<HTMLDivElement>(null);
  const rows = useVirtualizer({
    count: pagesCount,
    getScrollElement: () => listRef.current,
    estimateSize: () => ROW,
    overscan: 2,
  });

  useEffect(() => rows.scrollToIndex(pageNumber - 1), [rows, pageNumber]);

  return (
    <nav ref={listRef} className={styles.list} aria-label={t('pdf.pages')}>
      <div style={{ height: rows.getTotalSize() }}>
        {rows.getVirtualItems().map(({ index, start }) => (
          <button
            key={index}
            type="button"
            className={styles.page}
            style={{ top: start }}
            aria-label={t('previewPage', { number: index + 1 })}
            aria-current={index + 1 === pageNumber ? 'page' : undefined}
            onClick={() => view.goTo(index + 1)}
          >
            <Thumbnail pdf={view.pdf} pageNumber={index + 1} />
            {index + 1}
          </button>
        ))}
      </div>
    </nav>
  );
}

function Thumbnail({ pdf, pageNumber }: { pdf: PDFDocumentProxy; pageNumber: number }) {
  const canvasRef = useRef<HTMLCanvasElement>(null);

  useEffect(() => {
    let isWanted = true;
    let stop = () => {};
    pdf
      .getPage(pageNumber)
      .then((page) => {
        const canvas = canvasRef.current;
        if (!isWanted || !canvas) return;
        const { width } = page.getViewport({ scale: 1 });
        const viewport = page.getViewport({ scale: (WIDTH * devicePixelRatio) / width });
        canvas.width = viewport.width;
        canvas.height = viewport.height;
        const drawing = page.render({ canvas, viewport });
        stop = () => drawing.cancel();
        return drawing.promise;
      })
      .catch((error) => {
        if (isWanted) log.warn('미리보기 그리기 실패', error);
      });
    return () => {
      isWanted = false;
      stop();
    };
  }, [pdf, pageNumber]);

  return <canvas ref={canvasRef} />;
}
