import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ParseAnswer, ParseRequest } from '../worker/parse-workbook.ts';
import { workbookOf } from '../worker/snapshot.ts';
import { parseInWorker } from './parse-in-worker.ts';

class TestWorker extends EventTarget {
  readonly requests: ParseRequest[] = [];
  readonly postMessage = (request: ParseRequest) => void this.requests.push(request);
  readonly terminate = vi.fn();

  answer(data: ParseAnswer): void {
    this.dispatchEvent(Object.assign(new Event('message'), { data }));
  }
}

let worker: TestWorker;

beforeEach(() => {
  vi.useFakeTimers();
  worker = new TestWorker();
});
afterEach(() => vi.useRealTimers());

function parse(filePath = 'a.xlsx', signal = new AbortController().signal) {
  return parseInWorker(new ArrayBuffer(1), filePath, signal, () => worker as unknown as Worker);
}

test.each([
  ['artifact-preview:1:2:Orders.CSV', 'csv'],
  ['a/b.tsv', 'tsv'],
  ['csv.xlsx', undefined],
])('%s is read as %s', async (filePath, textFormat) => {
  const parsed = parse(filePath);
  worker.answer({ success: true, data: workbookOf([]) });
  expect(await parsed).toEqual(workbookOf([]));
  expect(worker.requests).toMatchObject([{ textFormat }]);
  expect(worker.terminate).toHaveBeenCalledOnce();
  expect(vi.getTimerCount()).toBe(0);
});

test.each<[string, (abort: AbortController) => void, object]>([
  [
    'refuses',
    () => worker.answer({ success: false, error: 'no', details: { message: 'why' } }),
    { code: ['ExcelViewer', 'WorkerParse'], cause: { message: 'why' } },
  ],
  ['breaks', () => worker.dispatchEvent(new Event('error')), { code: ['ExcelViewer', 'WorkerError'] }],
  ['takes too long', () => vi.advanceTimersByTime(30_000), { code: ['ExcelViewer', 'WorkerTimeout'] }],
  ['is not needed any more', (abort) => abort.abort(), { name: 'AbortError' }],
])('a worker that %s is ended', async (_what, happen, error) => {
  const abort = new AbortController();
  const parsed = parse('a.xlsx', abort.signal);
  happen(abort);
  await expect(parsed).rejects.toMatchObject(error);
  expect(worker.terminate).toHaveBeenCalledOnce();
});
