import type { PDFDocumentProxy } from 'pdfjs-dist';
import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url';
import type { ReadRendering } from '../../rendering/rendering-reader.ts';
import { engineFile } from './engine-file.ts';
import { pdfjs } from './pdfjs.ts';
import { RangeTransport } from './range-transport.ts';

/** Smaller files are loaded as a whole, larger ones in parts. */
const FIRST_PART_BYTES = 4 * 1024 * 1024;
/** The size of a part. Counting the pages may touch the whole file, and few large requests are faster. */
const PART_BYTES = 1024 * 1024;

/** A0 at 300 dpi. Larger pictures are left out, since a small file can contain one that takes gigabytes. */
const MAX_IMAGE_PIXELS = 150_000_000;

/** Opens a PDF file until the signal is aborted. Its scripts don't run. */
export async function openPdf(read: ReadRendering, signal: AbortSignal): Promise<PDFDocumentProxy> {
  const answer = await read({ headers: { range: `bytes=0-${FIRST_PART_BYTES - 1}` }, signal });
  const firstPart = new Uint8Array(await answer.arrayBuffer());
  const length = Number(/\/(\d+)$/.exec(answer.headers.get('content-range') ?? '')?.[1] ?? firstPart.length);
  const isWhole = firstPart.length >= length;

  const port = new Worker(workerUrl, { type: 'module' });
  const worker = new pdfjs.PDFWorker({ port } as never);
  const loading = pdfjs.getDocument({
    ...(isWhole ? { data: firstPart } : { range: new RangeTransport(length, firstPart, read, signal) }),
    worker,
    rangeChunkSize: PART_BYTES,
    disableAutoFetch: !isWhole,
    disableStream: true,
    isEvalSupported: false,
    maxImageSize: MAX_IMAGE_PIXELS,
    // Korean fonts need the character maps, and fonts that aren't embedded need the standard ones.
    cMapUrl: engineFile('cmaps/'),
    standardFontDataUrl: engineFile('standard_fonts/'),
    wasmUrl: engineFile('wasm/'),
    iccUrl: engineFile('iccs/'),
    verbosity: pdfjs.VerbosityLevel.ERRORS,
  });
  const close = () => {
    loading.destroy().finally(() => {
      worker.destroy();
      port.terminate();
    });
  };
  signal.addEventListener('abort', close, { once: true });
  return loading.promise;
}
