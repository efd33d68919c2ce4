import type { Bbox, Word } from 'tesseract.js';

const MAX_PIXELS = 16_000_000;

export interface RecognizedLine {
  text: string;
  /** In percent. */
  confidence: number;
  /** In pixels of the image. */
  bbox: Bbox;
  words?: Word[];
}

/** The lines of text in a picture, in the order in which they are read. Takes seconds, in a worker of its own. */
export async function recognize(image: HTMLImageElement, signal: AbortSignal): Promise<RecognizedLine[]> {
  if (image.naturalWidth * image.naturalHeight > MAX_PIXELS) throw new Error('Image too large');
  const { createWorker, OEM, PSM } = (await import('tesseract.js')).default;
  signal.throwIfAborted();

  const folder = new URL('ocr', document.baseURI).href;
  const starting = createWorker('kor+eng', OEM.LSTM_ONLY, {
    workerPath: `${folder}/worker.min.js`,
    corePath: folder,
    langPath: folder,
    workerBlobURL: false,
    cacheMethod: 'none',
    // Errors are reported by the promise that the caller awaits.
    errorHandler: () => {},
  });
  // The engine can be terminated only after it has started.
  const end = () => starting.then((engine) => engine.terminate());
  const aborted = Promise.withResolvers<never>();
  const abort = () => {
    aborted.reject(signal.reason);
    end().catch(() => {});
  };
  signal.addEventListener('abort', abort, { once: true });
  const unlessAborted = <Result>(step: Promise<Result>) => Promise.race([step, aborted.promise]);

  try {
    const engine = await unlessAborted(starting);
    // The engine would log its intermediate guesses as errors.
    const parameters = { tessedit_pageseg_mode: PSM.SPARSE_TEXT, debug_file: '/dev/null' };
    await unlessAborted(engine.setParameters(parameters));
    const picture = draw(image);
    const { data } = await unlessAborted(engine.recognize(picture, {}, { blocks: true, text: true }));
    return (data.blocks ?? []).flatMap(({ paragraphs }) => paragraphs.flatMap(({ lines }) => lines));
  } finally {
    signal.removeEventListener('abort', abort);
    if (!signal.aborted) await end().catch(() => {});
  }
}

function draw(image: HTMLImageElement): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = image.naturalWidth;
  canvas.height = image.naturalHeight;
  const context = canvas.getContext('2d');
  if (!context) throw new Error('Canvas unavailable');
  context.drawImage(image, 0, 0);
  return canvas;
}
