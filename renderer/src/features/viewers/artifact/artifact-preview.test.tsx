// @vitest-environment jsdom
import { act, fireEvent, render, screen } from '@testing-library/react';
import { useAtomValue } from 'jotai';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { composers } from '#renderer/features/composer/composer.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { asType, clearPanels, openPanel, panelMapAtom } from '#renderer/features/panels/panels.ts';
import { QueryProvider } from '#renderer/shared/account/query-client.tsx';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { ArtifactPreview as Description } from '#shared/service-api/artifacts.ts';
import { artifactPanelKind } from './artifact-panel.tsx';
import { switchArtifactVersion } from './artifact-versions.ts';
// Loaded on first use, which the clock of these tests would not wait for.
import './part/artifact-workbook.tsx';

vi.mock('../excel/excel-viewer.tsx', () => ({
  ExcelViewer: ({ filePath, renderUrl }: Record<string, string>) => `excel ${filePath} ${renderUrl}`,
}));
// Shows the format before the content, as in 'markdown abc'.
vi.mock('../text/document-text-view.tsx', () => ({
  DocumentTextView: ({ content, format }: Record<string, string>) => `${format} ${content}`,
}));

/**
 * What the fake service answers. Both are read at each request, so a test can change them midway.
 */
let description: Description;
let table: object;
/**
 * Receives each requested path without the service prefix, such as '3/7/매출 표.xlsx': conversation,
 * artifact, file name.
 */
const asked = vi.fn<(path: string) => void>();
const released: string[] = [];

beforeEach(async () => {
  // The tests move the clock themselves, so that two minutes of asking take no real time.
  vi.useFakeTimers();
  await openTestPage();
  asked.mockReset();
  released.length = 0;
  vi.stubGlobal('fetch', async (url: string) => {
    const { pathname } = new URL(url);
    asked(decodeURIComponent(pathname.replace('/core/llm/agent/artifact-previews/', '')));
    // Anything but a table gets the description, even the request for the file itself; the mocked
    // viewer shows only the URL, not the content.
    return pathname.endsWith('/table') ? Response.json(table) : Response.json(description);
  });
  // Numbered URLs tell the files apart, and `released` records which ones were given back.
  let count = 0;
  URL.createObjectURL = () => `blob:${++count}`;
  URL.revokeObjectURL = (url) => released.push(url);
  const version = { artifactId: '7', filename: '매출 표.xlsx', versionNumber: 1 };
  clearPanels();
  // Artifact 7 is its own root, as it is the first version.
  openPanel({ id: 'panel', type: 'artifact-preview', conversationId: '3', rootArtifactId: '7', ...version });
});
afterEach(() => vi.useRealTimers());

/** As the workspace shows it: with what its panel says at the moment. */
function Shown() {
  // Reads the panel from the store, so switching a version renders the preview anew.
  const panel = asType('artifact-preview', useAtomValue(panelMapAtom).get('panel'));
  return panel && <artifactPanelKind.Content panel={panel} pane="main" isFocused mouseEventsEnabled />;
}

async function show(): Promise<HTMLElement> {
  const { container } = render(<Shown />, { wrapper: QueryProvider });
  // Long enough for answers that come without delay.
  await pass(10);
  return container;
}

/** Without the bar in which a part of the file is chosen. */
const textOf = (view: HTMLElement) =>
  view.textContent.replace(view.querySelector('form')?.textContent ?? '', '');

/**
 * Moves the fake clock and lets promises settle on the way, all within `act` so that React has
 * rendered before the next check.
 */
const pass = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds));

test('a preview in the making is asked for again for two minutes, and then as often as the user wants', async () => {
  description = { status: 'processing', kind: 'excel' };
  const view = await show();
  expect(asked.mock.calls).toEqual([['3/7/매출 표.xlsx']]);
  await pass(3000);
  // The first request and two repeats.
  expect(asked).toHaveBeenCalledTimes(3);
  expect(textOf(view)).toBe('미리보기를 준비하고 있습니다.');

  // Together with the 3,000 ms before, this completes the two minutes; after that the message
  // changes.
  await pass(117_000);
  expect(textOf(view)).toMatch(/^미리보기 준비가 지연되고 있습니다/);
  const count = asked.mock.calls.length;
  await pass(60_000);
  // A further minute brings no request.
  expect(asked).toHaveBeenCalledTimes(count);

  fireEvent.click(screen.getByRole('button'));
  await pass(1600);
  // The button starts the repeating again: at least two requests come within 1.6 seconds, not just
  // one.
  expect(asked.mock.calls.length).toBeGreaterThanOrEqual(count + 2);
  description = { status: 'ready', kind: 'excel', excel_url: '/file' };
  await pass(1600);
  // The path is put together from conversation, artifact and file name, since the file lies in no
  // folder.
  expect(textOf(view)).toBe('excel artifact-preview:3:7:매출 표.xlsx blob:1');
});

test('the versions of a file share a preview, which shows one until the next is there', async () => {
  description = { status: 'ready', kind: 'excel', excel_url: '/first' };
  const view = await show();
  const first = { artifactId: '7', filename: '매출 표.xlsx', versionNumber: 1 };
  const second = { artifactId: '8', filename: '매출 표.xlsx', versionNumber: 2 };

  description = { ...description, excel_url: '/second' };
  act(() => switchArtifactVersion('panel', second, { kind: 'updated', previous: first }));
  // Checked before time passes: the old file is still on view while the new one loads.
  expect(textOf(view)).toMatch(/blob:1$/);
  await pass(10);
  expect(textOf(view)).toMatch(/^새 버전\(v2\)으로 업데이트됨이전 버전\(v1\) 보기excel .+ blob:2$/);
  // Only the replaced URL is released; the one in use stays.
  expect(released).toEqual(['blob:1']);

  // Going back shows another notice with a way to the latest version, and returning there leaves
  // no such button.
  fireEvent.click(screen.getByText('이전 버전(v1) 보기'));
  expect(textOf(view)).toMatch(/^이전 버전\(v1\)을 보고 있습니다최신 버전\(v2\) 보기/);
  fireEvent.click(screen.getByText('최신 버전(v2) 보기'));
  expect(screen.queryByText(/보기$/)).toBeNull();
});

test('a version without a preview does not pass for the one before while it is asked for again', async () => {
  description = { status: 'ready', kind: 'excel', excel_url: '/first' };
  const view = await show();
  // Keeps the usual fake service for every other artifact.
  const answer = fetch;
  vi.stubGlobal('fetch', async (url: string) => {
    // The delay leaves a gap between request and refusal in which the former version could wrongly
    // appear.
    await new Promise((resolve) => setTimeout(resolve, 1000));
    return url.includes('/8/') ? Response.json({}, { status: 503 }) : answer(url);
  });
  act(() => switchArtifactVersion('panel', { artifactId: '8', filename: '매출 표.xlsx', versionNumber: 2 }));
  // Past the first refusal, which comes after one second.
  await pass(1500);
  // Looks once a second for ten seconds, so that the message is seen to stay throughout the
  // repeated requests.
  for (let second = 0; second < 10; second++) {
    expect(textOf(view)).toMatch(/준비하지 못했습니다/);
    await pass(1000);
  }
});

// Each case gives the answer of the service and the text expected from it. Text that came along is
// shown although the status is still pending.
test.each<[string, Description, RegExp]>([
  [
    'a text shows while its preview is still made',
    { status: 'pending', kind: 'text', text_content: 'abc', text_format: 'markdown', truncated: true },
    /^파일 앞부분만 표시합니다.*markdown abc$/,
  ],
  ['a refusal can be asked again', { status: 'unavailable', kind: 'pdf' }, /준비하지 못했습니다.*다시 확인$/],
])('%s', async (_what, answer, text) => {
  description = answer;
  expect(textOf(await show())).toMatch(text);
});

test('a long table shows its beginning and its end, with the rows numbered', async () => {
  description = { status: 'ready', kind: 'table', table_url: '/table' };
  // The first row is the header, so 101 rows make the 100 that the summary names.
  const rows = Array.from({ length: 101 }, (_, i) => [`row ${i}`, null, i]);
  const tail = rows.slice(0, 10);
  // 'no row' is not an array and must be left out. The tail begins at row 4992, and its ten rows
  // end at 5001.
  table = { rows: [...rows, 'no row'], tail, tail_start_row: 4992, rows_total: 5001, columns_total: 3 };
  const view = await show();
  expect(view.querySelector('p')?.textContent).toBe(
    '데이터 5,000행 × 3열 중 앞 100행 (머리글 제외) · 끝 10행 함께 표시',
  );
  const lines = [...view.querySelectorAll('tr')].map(({ textContent }) => textContent);
  expect(lines.slice(0, 2)).toEqual(['1row 00', '2row 11']);
  // Rows 1 to 101 come first and the tail starts at 4992, so 4991 - 101 = 4,890 rows are skipped.
  expect(lines.slice(101, 103)).toEqual(['⋯ 4,890행 생략 ⋯', '4992row 00']);
  expect(lines.at(-1)).toMatch(/^5001/);
});

// Without totals the summary names only what is there: two rows less the header are one. A table
// with no rows counts as a failed preview.
test.each([
  [{ rows: [['a'], ['1']], rows_truncated: true }, /앞 1행 \(머리글 제외\).*⋯$/],
  [{ rows: [] }, /준비하지 못했습니다/],
])('a table of unknown size says what it can', async (file, text) => {
  description = { status: 'ready', kind: 'table', table_url: '/table' };
  table = file;
  expect(textOf(await show())).toMatch(text);
});

// 'b3:A2' is put in order as A2:B3, and its cells are joined by tabs and line breaks. An empty
// address attaches the file as a whole, without content. 'C2' lies outside the two columns and
// 'B2:' is incomplete, so both are refused.
test.each([
  ['b3:A2', 'orders.csv · A2:B3', 'F-200\t49\nF-351\t62'],
  ['', 'orders.csv', ''],
  ['C2', undefined, undefined],
  ['B2:', undefined, undefined],
])('of a table the cells "%s" are attached to the next question', async (address, label, text) => {
  description = { status: 'ready', kind: 'table', table_url: '/table' };
  table = {
    rows: [
      ['Part', 'Price'],
      ['F-200', 49],
      ['F-351', 62],
    ],
    columns_total: 2,
    rows_total: 3,
  };
  // Switched before the first render, so the preview starts with the CSV file.
  act(() => switchArtifactVersion('panel', { artifactId: '8', filename: 'orders.csv', versionNumber: 2 }));
  await show();
  // Empties the composer, so that an attachment found below comes from this case.
  composers.chatWindow.reset();
  const field = screen.getByRole('textbox');
  fireEvent.change(field, { target: { value: address } });
  fireEvent.click(screen.getByRole('button', { name: '채팅에 첨부' }));
  const context = pageStore.get(composers.chatWindow.fileContextAtom);
  expect([context?.target.label, context?.selectedContent]).toEqual([label, text]);
  // Falls back to the attribute where the DOM does not offer the property.
  expect(field.ariaInvalid ?? field.getAttribute('aria-invalid')).toBe(label === undefined ? 'true' : null);
  // Attaching also brings the conversation of the panel into view.
  if (label) expect(pageStore.get(viewingChatIdAtom)).toBe('3');
  const setData = vi.fn();
  fireEvent.copy(screen.getByRole('table'), { clipboardData: { setData } });
  // Copying from the table yields the same cells as attaching, and no text where no cells were
  // chosen.
  expect(setData.mock.lastCall?.[1]).toBe(text || undefined);
});
