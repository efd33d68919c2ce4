import { areaLog } from '#shared/log/area-log.ts';
import type { ReadRendering } from '../../rendering/rendering-reader.ts';
import { pdfjs } from './pdfjs.ts';

const log = areaLog('PdfDocumentViewer');

const RETRY_MS = 3000;

/** Loads only the parts of a large file that the pages on view need. */
export class RangeTransport extends pdfjs.PDFDataRangeTransport {
  readonly #read: ReadRendering;
  readonly #signal: AbortSignal;

  constructor(length: number, firstPart: Uint8Array, read: ReadRendering, signal: AbortSignal) {
    super(length, firstPart);
    this.#read = read;
    this.#signal = signal;
  }

  override requestDataRange(begin: number, end: number): void {
    void this.#bring(begin, end);
  }

  /** Repeats a request until it succeeds, also after a loss of the network. */
  async #bring(begin: number, end: number): Promise<void> {
    while (!this.#signal.aborted) {
      try {
        const range = { range: `bytes=${begin}-${end - 1}` };
        const answer = await this.#read({ headers: range, signal: this.#signal });
        this.onDataRange(begin, new Uint8Array(await answer.arrayBuffer()));
        return;
      } catch (error) {
        if (this.#signal.aborted) return;
        log.warn('문서 일부를 읽지 못해 다시 시도', error);
        await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
      }
    }
  }
}
