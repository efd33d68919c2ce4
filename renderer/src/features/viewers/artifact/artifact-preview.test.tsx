// @vitest-environment jsdom
import { act, fireEvent, render, screen } from '@testing-library/react';
import { useAtomValue } from 'jotai';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { asType, clearPanels, openPanel, panelMapAtom } from '#renderer/features/panels/panels.ts';
import { QueryProvider } from '#renderer/shared/account/query-client.tsx';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { ArtifactPreview as Description } from '#shared/service-api/artifacts.ts';
import { artifactPanelKind } from './artifact-panel.tsx';
import { switchArtifactVersion } from './artifact-versions.ts';

vi.mock('../excel/excel-viewer.tsx', () => ({
  ExcelViewer: ({ filePath, renderUrl }: Record<string, string>) => `excel ${filePath} ${renderUrl}`,
}));
vi.mock('../text/document-text-view.tsx', () => ({
  DocumentTextView: ({ content, format }: Record<string, string>) => `${format} ${content}`,
}));

let description: Description;
let table: object;
const asked = vi.fn<(path: string) => void>();
const released: string[] = [];

beforeEach(async () => {
  vi.useFakeTimers();
  await openTestPage();
  asked.mockReset();
  released.length = 0;
  vi.stubGlobal('fetch', async (url: string) => {
    const { pathname } = new URL(url);
    asked(decodeURIComponent(pathname.replace('/core/llm/agent/artifact-previews/', '')));
    return pathname.endsWith('/table') ? Response.json(table) : Response.json(description);
  });
  let count = 0;
  URL.createObjectURL = () => `blob:${++count}`;
  URL.revokeObjectURL = (url) => released.push(url);
  const version = { artifactId: '7', filename: '매출 표.xlsx', versionNumber: 1 };
  clearPanels();
  openPanel({ id: 'panel', type: 'artifact-preview', conversationId: '3', rootArtifactId: '7', ...version });
});
afterEach(() => vi.useRealTimers());

/** As the workspace shows it: with what its panel says at the moment. */
function Shown() {
  const panel = asType('artifact-preview', useAtomValue(panelMapAtom).get('panel'));
  return panel && <artifactPanelKind.Content panel={panel} pane="main" isFocused mouseEventsEnabled />;
}

async function show(): Promise<HTMLElement> {
  const { container } = render(<Shown />, { wrapper: QueryProvider });
  await pass(10);
  return container;
}

const pass = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds));

test('a preview in the making is asked for again for two minutes, and then as often as the user wants', async () => {
  description = { status: 'processing', kind: 'excel' };
  const view = await show();
  expect(asked.mock.calls).toEqual([['3/7/매출 표.xlsx']]);
  await pass(3000);
  expect(asked).toHaveBeenCalledTimes(3);
  expect(view.textContent).toBe('미리보기를 준비하고 있습니다.');

  await pass(117_000);
  expect(view.textContent).toMatch(/^미리보기 준비가 지연되고 있습니다/);
  const count = asked.mock.calls.length;
  await pass(60_000);
  expect(asked).toHaveBeenCalledTimes(count);

  fireEvent.click(screen.getByRole('button'));
  await pass(1600);
  expect(asked.mock.calls.length).toBeGreaterThanOrEqual(count + 2);
  description = { status: 'ready', kind: 'excel', excel_url: '/file' };
  await pass(1600);
  expect(view.textContent).toBe('excel artifact-preview:3:7:매출 표.xlsx blob:1');
});

test('the versions of a file share a preview, which shows one until the next is there', async () => {
  description = { status: 'ready', kind: 'excel', excel_url: '/first' };
  const view = await show();
  const first = { artifactId: '7', filename: '매출 표.xlsx', versionNumber: 1 };
  const second = { artifactId: '8', filename: '매출 표.xlsx', versionNumber: 2 };

  description = { ...description, excel_url: '/second' };
  act(() => switchArtifactVersion('panel', second, { kind: 'updated', previous: first }));
  expect(view.textContent).toMatch(/blob:1$/);
  await pass(10);
  expect(view.textContent).toMatch(/^새 버전\(v2\)으로 업데이트됨이전 버전\(v1\) 보기excel .+ blob:2$/);
  expect(released).toEqual(['blob:1']);

  fireEvent.click(screen.getByText('이전 버전(v1) 보기'));
  expect(view.textContent).toMatch(/^이전 버전\(v1\)을 보고 있습니다최신 버전\(v2\) 보기/);
  fireEvent.click(screen.getByText('최신 버전(v2) 보기'));
  expect(screen.queryByText(/보기$/)).toBeNull();
});

test('a version without a preview does not pass for the one before while it is asked for again', async () => {
  description = { status: 'ready', kind: 'excel', excel_url: '/first' };
  const view = await show();
  const answer = fetch;
  vi.stubGlobal('fetch', async (url: string) => {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    return url.includes('/8/') ? Response.json({}, { status: 503 }) : answer(url);
  });
  act(() => switchArtifactVersion('panel', { artifactId: '8', filename: '매출 표.xlsx', versionNumber: 2 }));
  await pass(1500);
  for (let second = 0; second < 10; second++) {
    expect(view.textContent).toMatch(/준비하지 못했습니다/);
    await pass(1000);
  }
});

test.each<[string, Description, RegExp]>([
  [
    'a text shows while its preview is still made',
    { status: 'pending', kind: 'text', text_content: 'abc', text_format: 'markdown', truncated: true },
    /^파일 앞부분만 표시합니다.*markdown abc$/,
  ],
  ['a refusal can be asked again', { status: 'unavailable', kind: 'pdf' }, /준비하지 못했습니다.*다시 확인$/],
])('%s', async (_what, answer, text) => {
  description = answer;
  expect((await show()).textContent).toMatch(text);
});

test('a long table shows its beginning and its end, with the rows numbered', async () => {
  description = { status: 'ready', kind: 'table', table_url: '/table' };
  const rows = Array.from({ length: 101 }, (_, i) => [`row ${i}`, null, i]);
  const tail = rows.slice(0, 10);
  table = { rows: [...rows, 'no row'], tail, tail_start_row: 4992, rows_total: 5001, columns_total: 3 };
  const view = await show();
  expect(view.querySelector('p')?.textContent).toBe(
    '데이터 5,000행 × 3열 중 앞 100행 (머리글 제외) · 끝 10행 함께 표시',
  );
  const lines = [...view.querySelectorAll('tr')].map(({ textContent }) => textContent);
  expect(lines.slice(0, 2)).toEqual(['1row 00', '2row 11']);
  expect(lines.slice(101, 103)).toEqual(['⋯ 4,890행 생략 ⋯', '4992row 00']);
  expect(lines.at(-1)).toMatch(/^5001/);
});

test.each([
  [{ rows: [['a'], ['1']], rows_truncated: true }, /앞 1행 \(머리글 제외\).*⋯$/],
  [{ rows: [] }, /준비하지 못했습니다/],
])('a table of unknown size says what it can', async (file, text) => {
  description = { status: 'ready', kind: 'table', table_url: '/table' };
  table = file;
  expect((await show()).textContent).toMatch(text);
});
