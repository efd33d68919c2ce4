import type { PDFViewer } from 'pdfjs-dist/types/web/pdf_viewer.component.js';
import { pageSteps } from './page-keys.ts';
import { SCROLLINGS, SPREADS } from './page-modes.ts';

/** One page at a time on the whole screen, until Escape; then the pages stand as before. */
export async function presentPages(viewer: PDFViewer, turn: (pages: number) => void): Promise<void> {
  const { container, currentScaleValue, scrollMode, spreadMode } = viewer;
  await container.requestFullscreen();
  viewer.spreadMode = SPREADS.indexOf('none');
  viewer.scrollMode = SCROLLINGS.indexOf('page');
  viewer.currentScaleValue = 'page-fit';

  const leaving = new AbortController();
  const { signal } = leaving;
  container.addEventListener('click', () => turn(1), { signal });
  const press = ({ key }: KeyboardEvent) => {
    // Some systems don't leave full screen by themselves.
    if (key === 'Escape') void document.exitFullscreen();
    else if (pageSteps[key]) turn(pageSteps[key]);
  };
  window.addEventListener('keydown', press, { signal });
  const leave = () => {
    if (document.fullscreenElement === container) return;
    leaving.abort();
    Object.assign(viewer, { scrollMode, spreadMode, currentScaleValue });
  };
  // The document may have been closed meanwhile.
  document.addEventListener('fullscreenchange', leave, { signal });
}
