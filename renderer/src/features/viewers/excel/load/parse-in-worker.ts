/*
 * Gives a file's bytes to a new worker and waits for the workbook. Parts with cells may arrive
 * ahead of the answer; they are collected and put into the workbook once it is there. The answer,
 * a worker error, the timeout or the caller's abort settles the wait, whichever comes first, and
 * after each of them the listeners, the timer and the worker are ended.
 */
import { AppError } from '#shared/errors/app-error.ts';
import { CellCollector, type CellPart } from '../worker/cell-parts.ts';
import type { ParseAnswer, ParseRequest } from '../worker/parse-workbook.ts';
import type { WorkbookSnapshot } from '../worker/snapshot.ts';

const TIMEOUT_MS = 30_000;
/**
 * Above this size a timeout is marked `isTooLarge`, which keeps `loadWorkbook` from trying again.
 * Exactly 5,000,000 bytes still count as small.
 */
const LARGE_BYTES = 5_000_000;

/** Parses a workbook in a worker that exists only for this. The bytes are transferred, not copied. */
export async function parseInWorker(
  buffer: ArrayBuffer,
  filePath: string,
  signal: AbortSignal,
  createWorker = createParserWorker,
): Promise<WorkbookSnapshot> {
  // A signal that is already aborted fires no further event, so the listener below would miss it.
  signal.throwIfAborted();
  const worker = start(createWorker);
  // One abort removes the listeners and the timer, including the listener on the caller's signal,
  // which may live longer than this parse.
  const settled = new AbortController();
  const cells = new CellCollector();
  // With a small file, probably only the start of the worker was slow.
  const isTooLarge = buffer.byteLength > LARGE_BYTES;
  try {
    const workbook = await new Promise<WorkbookSnapshot>((resolve, reject) => {
      const timer = setTimeout(() => reject(timeoutError(isTooLarge)), TIMEOUT_MS);
      const until = { signal: settled.signal };
      settled.signal.addEventListener('abort', () => clearTimeout(timer));
      signal.addEventListener('abort', () => reject(signal.reason), until);
      worker.addEventListener('error', (event) => reject(workerError(event)), until);
      worker.addEventListener(
        'message',
        ({ data }: MessageEvent<CellPart | ParseAnswer>) => {
          // Only parts carry a `sheetId`. They don't settle the promise, so any number can precede
          // the answer.
          if ('sheetId' in data) cells.add(data);
          else if (data.success) resolve(data.data);
          else reject(parseError(data));
        },
        until,
      );
      // Comes after the listeners. If it throws, the promise rejects and the worker is still
      // terminated below.
      send(worker, { buffer, textFormat: textFormatOf(filePath) });
    });
    cells.putInto(workbook);
    return workbook;
  } finally {
    settled.abort();
    worker.terminate();
  }
}

function createParserWorker(): Worker {
  // Bundlers such as Vite recognise a worker by this form, with the URL written in place.
  return new Worker(new URL('../worker/parser-worker.ts', import.meta.url), { type: 'module' });
}

function start(createWorker: () => Worker): Worker {
  try {
    return createWorker();
  } catch (cause) {
    throw new AppError({
      code: ['ExcelViewer', 'WorkerCreate'],
      message: 'ExcelViewer Worker 생성 실패',
      cause,
    });
  }
}

function send(worker: Worker, request: ParseRequest): void {
  try {
    // The transfer leaves the buffer on this side with a length of 0, which is why its size is
    // compared beforehand.
    worker.postMessage(request, [request.buffer]);
  } catch (cause) {
    throw new AppError({
      code: ['ExcelViewer', 'WorkerPostMessage'],
      message: 'ExcelViewer Worker 메시지 전송 실패',
      cause,
    });
  }
}

function textFormatOf(filePath: string): ParseRequest['textFormat'] {
  // `Orders.CSV` gives `csv`, while `csv.xlsx` has no match and gives undefined.
  const [, format] = /\.(csv|tsv)$/i.exec(filePath) ?? [];
  return format?.toLowerCase() as ParseRequest['textFormat'];
}

function timeoutError(isTooLarge: boolean): AppError {
  return new AppError({
    code: ['ExcelViewer', 'WorkerTimeout'],
    message: 'Excel 파싱 타임아웃 (30초 초과)',
    timeoutMs: TIMEOUT_MS,
    isTooLarge,
  });
}

function workerError({ message, error }: ErrorEvent): AppError {
  // The event may come without an error object, and then its message is the cause.
  return new AppError({
    code: ['ExcelViewer', 'WorkerError'],
    message: 'ExcelViewer Worker 오류 발생',
    cause: error ?? message,
  });
}

function parseError({
  error,
  stack,
  details,
  isTooLarge,
}: Extract<ParseAnswer, { success: false }>): AppError {
  return new AppError({
    code: ['ExcelViewer', 'WorkerParse'],
    message: 'ExcelViewer Worker 파싱 실패',
    cause: details ?? { message: error, stack },
    isTooLarge,
  });
}
