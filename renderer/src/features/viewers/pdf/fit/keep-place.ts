import type { EventBus, PDFViewer } from 'pdfjs-dist/types/web/pdf_viewer.component.js';

interface PdfPlace {
  pageNumber: number;
  left: number;
  top: number;
  /** All of it in one text. */
  pdfOpenParams: string;
}

/**
 * Keeps the scroll position while the pane is resized, when a position near the end may not exist for a moment. Returns
 * the function to draw the pages with at a new size.
 */
export function keepPlace(viewer: PDFViewer, events: EventBus): (draw: () => void) => void {
  const sizeNow = () => `${viewer.container.clientWidth} ${viewer.container.clientHeight}`;
  let drawnSize = '';
  let shown: PdfPlace | undefined;
  let chosen: PdfPlace | undefined;
  /** The position after the last resizing, which the user didn't choose. */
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
