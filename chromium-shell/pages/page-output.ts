import type { PrintToPDFOptions, Rectangle } from 'electron';
import type { DevToolsSession } from '../browser/devtools-connection.ts';
import { NativeImage } from '../system/native-image.ts';

type PaperName = Extract<PrintToPDFOptions['pageSize'], string>;

/** Width and height in inches. */
const PAPER: Record<PaperName, [number, number]> = {
  Letter: [8.5, 11],
  Legal: [8.5, 14],
  Tabloid: [11, 17],
  Ledger: [17, 11],
  A0: [33.1, 46.8],
  A1: [23.4, 33.1],
  A2: [16.54, 23.4],
  A3: [11.7, 16.54],
  A4: [8.27, 11.7],
  A5: [5.83, 8.27],
  A6: [4.13, 5.83],
};

export async function printPage(
  session: DevToolsSession,
  { pageSize = 'Letter', margins = {}, ...options }: PrintToPDFOptions,
): Promise<Buffer> {
  const [paperWidth, paperHeight] =
    typeof pageSize === 'string' ? (PAPER[pageSize] ?? []) : [pageSize.width, pageSize.height];
  if (!paperWidth || !paperHeight) throw new Error(`Invalid pageSize ${JSON.stringify(pageSize)}`);
  const { data } = await session.send('Page.printToPDF', {
    ...options,
    paperWidth,
    paperHeight,
    marginTop: margins.top,
    marginBottom: margins.bottom,
    marginLeft: margins.left,
    marginRight: margins.right,
  });
  return Buffer.from(data, 'base64');
}

/** A screenshot of the visible page, or of a part of it. */
export async function capturePage(session: DevToolsSession, area?: Rectangle): Promise<NativeImage> {
  const { cssVisualViewport } = await session.send('Page.getLayoutMetrics');
  // Chromium counts from the start of the document, not from the scroll position.
  const { pageX, pageY } = cssVisualViewport;
  const clip = area && { ...area, x: area.x + pageX, y: area.y + pageY, scale: 1 };
  const { data } = await session.send('Page.captureScreenshot', { format: 'png', clip });
  return new NativeImage(Buffer.from(data, 'base64'));
}
