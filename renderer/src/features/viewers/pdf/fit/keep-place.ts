import type { EventBus, PDFViewer } from 'pdfjs-dist/types/web/pdf_viewer.component.js';

interface PdfPlace {
  pageNumber: number;
  left: number;
  top: number;
  /** All of it in one text. */
  pdfOpenParams: string;
}

/**
 * Keeps the reader's place while the pane changes its size: one near the end can be out of reach in between. Answers
 * what the pages are to be drawn with at a new size.
 */
export function keepPlace(viewer: PDFViewer, events: EventBus): (draw: () => void) => void {
  const sizeNow = () => `${viewer.container.clientWidth} ${viewer.container.clientHeight}`;
  let drawnSize = '';
  let shown: PdfPlace | undefined;
  let chosen: PdfPlace | undefined;
  /** Where the last resizing led; nobody has chosen it. */
  let reached: string | undefined;

  events.on('updateviewarea', ({ location }: { location: PdfPlace }) => {
    shown = location;
    if (sizeNow() !== drawnSize || location.pdfOpenParams === reached) return;
    chosen = location;
    reached = undefined;
  });

  return (draw) => {
    const place = chosen;
    drawnSize = sizeNow();
    draw();
    if (place) {
      const { pageNumber, left, top } = place;
      const destArray = [null, { name: 'XYZ' }, left, top, null];
      viewer.scrollPageIntoView({ pageNumber, destArray, allowNegativeOffset: true });
    }
    viewer.update();
    chosen = place ?? shown;
    reached = shown?.pdfOpenParams;
  };
}
