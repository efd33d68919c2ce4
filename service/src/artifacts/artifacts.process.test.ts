import { existsSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { read, utils } from '@e965/xlsx';
import { strFromU8, unzipSync } from 'fflate';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { Artifact, ArtifactPreview } from '#shared/service-api/artifacts.ts';
import type { FileTarget } from '#shared/service-api/file-targets.ts';
import { askIn } from '../testing/ask-question.ts';
import { startTestService, type TestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';
import { addDocuments, createProject } from '../testing/test-documents.ts';

const prices = `부품,단가\n입수 밸브,8700\n필터,400\n${Array.from({ length: 200 }, (_, i) => `나사 ${i},${i}`).join('\n')}`;
const rules =
  '# 출장비 규정\n\n## 숙박\n\n숙박비는 하루 9만 원까지 준다.\n\n## 교통\n\n기차 요금은 모두 준다.';

let service: TestService;
let client: TestClient;
let projectId: number;
let conversation: number;
beforeAll(async () => {
  service = await startTestService();
  client = await TestClient.signedIn(service);
  projectId = await createProject(client);
  await addDocuments(client, projectId, [
    { filename: '부품 단가표.csv', content: prices, content_type: 'text/csv' },
    { filename: '출장비 규정.md', content: rules },
  ]);
});
beforeEach(async () => {
  conversation = (await client.post('/core/conversations', { project_id: projectId })).body.id;
});
afterAll(() => service.stop());

async function make(question: string, file_target?: FileTarget): Promise<Artifact> {
  const { content, artifacts = [] } = (await askIn(client, conversation, question, { file_target })).message;
  const [artifact] = artifacts;
  if (!artifact) throw new Error(`No file: ${content}`);
  expect(content).toContain(`(artifact:${artifact.artifact_id})`);
  return artifact;
}

async function readPreview({ artifact_id, filename }: Artifact): Promise<ArtifactPreview> {
  const name = encodeURIComponent(filename);
  return (await client.get(`/core/llm/agent/artifact-previews/${conversation}/${artifact_id}/${name}`)).body;
}

function previewOf(artifact: Artifact): Promise<ArtifactPreview> {
  return vi.waitFor(
    async () => {
      const body = await readPreview(artifact);
      if (body.status !== 'ready') throw new Error(`The preview is ${body.status}`);
      return body;
    },
    { interval: 20, timeout: 60_000 },
  );
}

async function bytesAt(path = ''): Promise<Buffer> {
  const response = await client.fetch(path);
  expect(response.status).toBe(200);
  return Buffer.from(await response.arrayBuffer());
}

test('a spreadsheet holds the table of the cited document, once for all its cited rows', async () => {
  const artifact = await make('입수 밸브와 필터 단가를 엑셀로 만들어 줘');
  expect(artifact).toMatchObject({ filename: '부품 단가표.xlsx', kind: 'xlsx', version_number: 1 });
  const { Sheets, SheetNames } = read(await bytesAt(artifact.download_url));
  const rows = utils.sheet_to_json(Sheets[SheetNames[0] ?? ''] ?? {}, { header: 1 });
  expect([rows[0], rows[1], rows.length]).toEqual([['부품', '단가'], ['입수 밸브', 8700], 203]);
  const { kind, excel_url } = await previewOf(artifact);
  expect([kind, await bytesAt(excel_url)]).toEqual(['excel', await bytesAt(artifact.download_url)]);
});

test('a long table is previewed by its beginning and its end, however long that takes', async () => {
  await client.post('/dev/trouble', {
    path: '/core/llm/agent/artifact-previews/*/*/*',
    effect: { kind: 'answer', body: { status: 'processing', kind: 'table' } },
  });
  const artifact = await make('부품 단가표를 표로 정리해 줘');
  expect((await readPreview(artifact)).status).toBe('processing');
  const { kind, table_url } = await previewOf(artifact);
  const table = JSON.parse(`${await bytesAt(table_url)}`);
  expect(kind).toBe('table');
  expect(table).toMatchObject({
    rows_total: 203,
    columns_total: 2,
    rows_truncated: true,
    tail_start_row: 194,
  });
  expect([table.rows[0], table.rows.length, table.tail.at(-1)]).toEqual([
    ['부품', '단가'],
    101,
    ['나사 199', '199'],
  ]);
});

test.each([
  ['워드 문서로', 'docx', 'pdf', 'PK'],
  ['발표 자료로', 'pptx', 'pdf', 'PK'],
  ['PDF로', 'pdf', 'pdf', '%PDF'],
  ['웹페이지로', 'html', 'html', '<!doctype html>'],
  ['마크다운 파일로', 'txt', 'text', '# 출장비 규정'],
  ['차트로', 'image', 'image', '\x89PNG'],
])('%s: a file of kind %s, previewed as %s', async (form, kind, previewKind, beginning) => {
  const subject = kind === 'image' ? '부품 단가표를' : '출장비 규정을';
  const artifact = await make(`${subject} ${form} 만들어 줘`);
  expect(artifact.kind).toBe(kind);
  const bytes = await bytesAt(artifact.download_url);
  expect(bytes.toString(kind === 'image' ? 'latin1' : 'utf8')).toMatch(new RegExp(`^${beginning}`));
  const preview = await previewOf(artifact);
  expect(preview.kind).toBe(previewKind);
  if (previewKind === 'text')
    expect(preview).toMatchObject({ text_format: 'markdown', text_content: `${bytes}` });
  if (previewKind === 'pdf') expect(`${await bytesAt(preview.pdf_url)}`).toMatch(/^%PDF/);
});

const cell = ({ artifact_id }: Artifact, row: number): FileTarget => {
  const range = { sheet_name: 'Sheet1', row_start: row, row_end: row, column_start: 2, column_end: 2 };
  return { artifact_id, label: `B${row}`, part: { kind: 'cells', range } };
};

test('only the chosen cells of a spreadsheet change, in its newest version', async () => {
  const first = await make('부품 단가표를 엑셀로 만들어 줘');
  const second = await make('9,000으로 바꿔 줘', cell(first, 2));
  expect(second).toMatchObject({ filename: first.filename, version_number: 2 });
  // Chosen in the first version, while the second was made.
  const third = await make('500으로 바꿔 줘', cell(first, 3));
  expect(third).toMatchObject({ root_artifact_id: first.artifact_id, version_number: 3 });

  const sheetOf = async ({ download_url }: Artifact) =>
    read(await bytesAt(download_url), { cellStyles: true });
  const [before, after] = [await sheetOf(first), await sheetOf(third)];
  expect(after.Sheets.Sheet1?.B2).toMatchObject({ t: 'n', v: 9000 });
  expect(after.Sheets.Sheet1?.B3).toMatchObject({ t: 'n', v: 500 });
  for (const { Sheets } of [before, after])
    for (const address of ['B2', 'B3']) delete Sheets.Sheet1?.[address];
  expect(after.Sheets).toEqual(before.Sheets);

  const { message } = await askIn(client, conversation, '1로 바꿔 줘', { file_target: cell(first, 2) });
  expect(message).toMatchObject({ content: expect.stringContaining('최신 버전에서는 달라져') });
  expect(message.artifacts).toBeUndefined();
});

test('a file can be changed again after its next version could not be stored', async () => {
  const first = await make('부품 단가표를 엑셀로 만들어 줘');
  const inTheWay = join(service.folder, 'artifacts', `${conversation}`, `${first.artifact_id + 1}`);
  await mkdir(join(inTheWay, 'something'), { recursive: true });
  const change = { file_target: cell(first, 2) };
  const { message } = await askIn(client, conversation, '9,000으로 바꿔 줘', change);
  expect(message.content).toContain('파일을 바꾸지 못했습니다');
  await rm(inTheWay, { recursive: true });
  expect(await make('9,000으로 바꿔 줘', change.file_target)).toMatchObject({ version_number: 2 });
});

test('only the chosen passage of a document changes', async () => {
  const first = await make('출장비 규정을 워드 문서로 만들어 줘');
  const part = { kind: 'passage', text: '하루 9만 원까지', before: '숙박비는', after: '준다.' } as const;
  const target = { artifact_id: first.artifact_id, label: first.filename, part };
  const second = await make('9만 원을 10만 원으로 바꿔 줘', target);
  const textIn = async ({ download_url }: Artifact) =>
    strFromU8(unzipSync(await bytesAt(download_url))['word/document.xml'] ?? new Uint8Array());
  expect(await textIn(second)).toBe((await textIn(first)).replace('9만 원', '10만 원'));

  const { message } = await askIn(client, conversation, '더 정중하게 써 줘', { file_target: target });
  expect(message.content).toContain('파일을 바꾸지 않았습니다');
});

test('what documents say is added to the file that was chosen, not to the last one', async () => {
  const first = await make('출장비 규정을 마크다운 파일로 만들어 줘');
  await make('부품 단가표를 엑셀로 만들어 줘');
  const chosen = { artifact_id: first.artifact_id, label: first.filename };
  const second = await make('입수 밸브 단가도 추가해 줘', chosen);
  expect(second).toMatchObject({ root_artifact_id: first.artifact_id, version_number: 2 });
  expect(`${await bytesAt(second.download_url)}`).toContain('8700');
});

test('a file gets no further version where nothing was found to add', async () => {
  await make('부품 단가표를 엑셀로 만들어 줘');
  const { message } = await askIn(client, conversation, '합계 행을 추가해 줘');
  expect(message.artifacts).toBeUndefined();
  expect(message.content).toContain('파일은 그대로 두었습니다');
});

test('a file of another conversation can not be changed', async () => {
  const { artifact_id } = await make('출장비 규정을 마크다운 파일로 만들어 줘');
  const { id } = (await client.post('/core/conversations', { project_id: projectId })).body;
  const request = { content: '지워 줘', files: [], images: [], client_tools: {}, language: 'ko' };
  const file_target = { artifact_id, label: '' };
  const answer = await client.post(`/core/conversations/${id}/runs`, { ...request, file_target });
  expect(answer.status).toBe(422);
});

test('a file is added to as its next version, and goes with its conversation', async () => {
  const first = await make('출장비 규정의 숙박을 표로 정리해 줘');
  const second = await make('부품 단가도 추가해 줘');
  expect(second).toMatchObject({ root_artifact_id: first.artifact_id, version_number: 2 });
  const text = `${await bytesAt(second.download_url)}`;
  for (const row of ['숙박비는 하루 9만 원까지 준다', '입수 밸브,8700']) expect(text).toContain(row);

  const folder = join(service.folder, 'artifacts', `${conversation}`);
  expect(existsSync(folder)).toBe(true);
  await client.delete(`/core/conversations/${conversation}`);
  expect(existsSync(folder)).toBe(false);
  expect((await client.get(first.download_url)).status).toBe(404);
});
