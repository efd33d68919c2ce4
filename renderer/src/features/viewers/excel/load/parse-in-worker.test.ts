/*
 * Checks how `parseInWorker` deals with its worker, using a `TestWorker` in place of a real one
 * and fake timers. The tests start a parse, let the worker answer, fail or stay silent, and then
 * look at the result or the error. They also check that the worker and the timer are ended.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type CellPart, takeCells } from '../worker/cell-parts.ts';
import type { ParseAnswer, ParseRequest } from '../worker/parse-workbook.ts';
import { SheetBuilder } from '../worker/sheet-builder.ts';
import { workbookOf } from '../worker/snapshot.ts';
import { parseInWorker } from './parse-in-worker.ts';

class TestWorker extends EventTarget {
  readonly requests: ParseRequest[] = [];
  readonly postMessage = (request: ParseRequest) => void this.requests.push(request);
  readonly terminate = vi.fn();

  /**
   * The listener reads only `data` from a message, so a plain event with that field is enough.
   */
  answer(data: ParseAnswer | CellPart): void {
    this.dispatchEvent(Object.assign(new Event('message'), { data }));
  }
}

let worker: TestWorker;

beforeEach(() => {
  // Has to come before a parse starts, so that the timeout is set on the fake clock.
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
  // The parse has run up to its first wait by now, so its listeners are attached and hear this.
  worker.answer({ success: true, data: workbookOf([]) });
  expect(await parsed).toEqual(workbookOf([]));
  expect(worker.requests).toMatchObject([{ textFormat }]);
  expect(worker.terminate).toHaveBeenCalledOnce();
  // A timer left over would mean that the timeout outlives the parse.
  expect(vi.getTimerCount()).toBe(0);
});

test('the cells of a large sheet come ahead of the answer, in parts', async () => {
  // Built a second time for the comparison, because `sent` is the very object that the parse fills
  // and returns. Comparing with it would prove nothing.
  const build = () => {
    const sheet = new SheetBuilder();
    for (let row = 0; row < 30_000; row++) sheet.addCell(row, row % 2, row, undefined);
    return workbookOf([sheet.build({ id: 'sheet-0', name: 'A', merges: [] })]);
  };
  const [sent, parsed] = [build(), parse()];
  const parts = [...takeCells(sent)];
  // The parts must come before the answer, which settles the parse and removes its listener.
  for (const part of parts) worker.answer(part);
  worker.answer({ success: true, data: sent });
  expect(await parsed).toEqual(build());
  expect(parts.length).toBeGreaterThan(1);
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
