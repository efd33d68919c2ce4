// @vitest-environment jsdom
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { AppError } from '#shared/errors/app-error.ts';
import type { CitationTarget } from '../passage/citation-target.ts';
import { ExcelViewer } from './excel-viewer.tsx';
import { SheetBuilder } from './worker/sheet-builder.ts';
import { type WorkbookSnapshot, workbookOf } from './worker/snapshot.ts';

/** What happened to the grids, which need a real browser. */
const { events, parse } = vi.hoisted(() => ({ events: [] as string[], parse: vi.fn() }));

vi.mock('./load/parse-in-worker.ts', () => ({ parseInWorker: parse }));
vi.mock('./kit/sheet-view.ts', () => ({
  async openSheetView(_container: HTMLElement, { name, sheetOrder, sheets }: WorkbookSnapshot) {
    let active = sheetOrder[0];
    events.push(`open ${name}`);
    return {
      control: {
        getAllSheets: () => sheetOrder.map((id, order) => ({ id, name: sheets[id]?.name, order })),
        getActiveSheetId: () => active,
        activateSheet: ({ id }: { id: string }) => {
          active = id;
          events.push(`sheet ${sheets[id]?.name}`);
        },
      },
      whenDrawn: Promise.resolve(),
      showCells(cells?: { area: { startRow: number } }) {
        if (cells) events.push(`row ${cells.area.startRow}`);
      },
      onSheetChange: () => ({ [Symbol.dispose]() {} }),
      onSelectionChange: () => ({ [Symbol.dispose]() {} }),
      [Symbol.dispose]: () => events.push(`close ${name}`),
    };
  },
}));

const fetched: string[] = [];
const answer = vi.fn<(url: string) => Response | Promise<Response>>();
const settled = vi.fn<(error?: Error) => void>();

beforeEach(async () => {
  await openTestPage();
  events.length = fetched.length = 0;
  settled.mockReset();
  answer.mockReset().mockImplementation(() => new Response(''));
  vi.stubGlobal('fetch', async (url: string) => {
    fetched.push(decodeURIComponent(url.replace('./proxy?url=', '')));
    return answer(url);
  });
  parse.mockReset().mockResolvedValue(workbook('one'));
});

function workbook(name: string): WorkbookSnapshot {
  const sheets = ['A', 'B'].map((sheet) =>
    new SheetBuilder().build({ id: `${name} ${sheet}`, name: sheet, merges: [] }),
  );
  return { ...workbookOf(sheets), name };
}

function citation(key: string, row: number, sheet_name = 'A'): CitationTarget {
  const cellRange = { sheet_name, row_start: row, column_start: 1, row_end: row, column_end: 2 };
  return { key, number: '1', pageNumber: 1, quotes: [], regions: [], cellRange };
}

function viewer(renderUrl: string, props: Partial<Parameters<typeof ExcelViewer>[0]> = {}) {
  return <ExcelViewer filePath="a.xlsx" renderUrl={renderUrl} onContentSettled={settled} {...props} />;
}

test('each click on a reference leads to its cells, the first before the host hears of the workbook', async () => {
  settled.mockImplementation(() => void events.push('settled'));
  const { rerender } = render(viewer('https://s/a', { citation: citation('1', 7) }));
  await waitFor(() => expect(events).toEqual(['open one', 'row 6', 'settled']));
  rerender(viewer('https://s/a', { citation: citation('1', 7) }));
  rerender(viewer('https://s/a', { citation: citation('2', 7) }));
  await waitFor(() => expect(events.slice(3)).toEqual(['row 6']));
  expect(screen.getByRole('status').textContent).toBe('A · 7행 · A–B열');

  rerender(viewer('https://s/a', { citation: citation('3', 7, 'gone') }));
  expect((await screen.findByText(/인용 위치를/)).role).toBe('status');
});

test('a renewed signature loads nothing, another version keeps the sheet that was read', async () => {
  const { rerender, unmount } = render(viewer('https://s/a?signature=1'));
  await waitFor(() => expect(settled).toHaveBeenCalledWith(undefined));
  rerender(viewer('https://s/a?signature=2'));
  parse.mockResolvedValue(workbook('two'));
  rerender(viewer('https://s/b'));
  await waitFor(() => expect(events).toEqual(['open one', 'close one', 'open two', 'sheet A']));
  expect(fetched).toEqual(['https://s/a?signature=1', 'https://s/b']);
  unmount();
  expect(events.at(-1)).toBe('close two');
});

test('an overtaken load changes nothing any more', async () => {
  const first = Promise.withResolvers<Response>();
  answer.mockImplementationOnce(() => first.promise);
  const { rerender } = render(viewer('https://s/a'));
  rerender(viewer('https://s/b'));
  await waitFor(() => expect(settled).toHaveBeenCalledOnce());
  first.reject(new Error('late'));
  await first.promise.catch(() => {});
  await new Promise((resolve) => setTimeout(resolve));
  expect(events).toEqual(['open one']);
  expect(screen.queryByRole('alert')).toBeNull();
});

test('an address that has run out is renewed once', async () => {
  answer.mockImplementationOnce(() => new Response('expired', { status: 403 }));
  render(viewer('https://s/old', { renewRenderUrl: async () => 'https://s/new' }));
  await waitFor(() => expect(settled).toHaveBeenCalledWith(undefined));
  expect(fetched).toEqual(['https://s/old', 'https://s/new']);
});

test.each([
  ['https://s/a', async () => 'https://s/b', 2, { code: ['ExcelViewer', 'RetryFailed'] }],
  ['https://s/a', undefined, 1, { code: ['ExcelViewer', 'Fetch'] }],
  ['blob:a', async () => 'https://s/b', 1, { code: ['ExcelViewer', 'Fetch'] }],
  ['', undefined, 0, { code: ['ExcelViewer', 'FilePathMissing'] }],
])('%j that cannot be read is said to be so', async (renderUrl, renewRenderUrl, tries, error) => {
  answer.mockImplementation(() => new Response('', { status: 403 }));
  render(viewer(renderUrl, { renewRenderUrl }));
  expect((await screen.findByRole('alert')).textContent).toMatch(/불러오는데 실패/);
  await waitFor(() => expect(settled.mock.calls).toEqual([[expect.objectContaining(error)]]));
  expect(fetched).toHaveLength(tries);
});

test('a workbook that is too large is said to be so, and not fetched again', async () => {
  parse.mockRejectedValue(new AppError({ code: ['ExcelViewer', 'WorkerTimeout'], isTooLarge: true }));
  render(viewer('https://s/a', { renewRenderUrl: async () => 'https://s/b' }));
  expect((await screen.findByRole('alert')).textContent).toContain('너무 큰 파일');
  expect(fetched).toHaveLength(1);
});

test('a workbook that could not be read is read when its user tries again', async () => {
  answer.mockImplementationOnce(() => new Response('', { status: 404 }));
  render(viewer('https://s/a'));
  fireEvent.click(await screen.findByRole('button'));
  await waitFor(() => expect(settled).toHaveBeenLastCalledWith(undefined));
  expect(events).toEqual(['open one']);
  expect(screen.queryByRole('alert')).toBeNull();
});
