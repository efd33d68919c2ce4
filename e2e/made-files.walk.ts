import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from './fixtures.ts';
import { ask } from './steps/ask.ts';
import { openProject } from './steps/open-project.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

const documents = {
  '사무실 임대차 계약서.txt': '월세는 80만 원이다.',
  '정수기 렌탈 계약서.txt': '렌탈료는 3만 원이다.',
  '부품 단가표.csv': '부품,단가\n입수 밸브,8700\n필터,400',
};

test('an unclear question is asked back, and a file that an answer makes is shown, changed and kept', async ({
  application,
  service,
  folder,
}) => {
  const page = await openProject({ application, service, folder }, documents);

  const answer = page.locator('article').last();
  await ask(page, '계약서 보여줘');
  await answer.getByRole('button', { name: '정수기 렌탈 계약서.txt' }).click();
  await expect(answer).toContainText('렌탈료는 3만 원이다.');

  await ask(page, '부품 단가표를 엑셀로 만들어 줘');
  const file = '부품 단가표.xlsx';
  await answer.getByRole('button', { name: file }).click();
  await expect(page.getByRole('tab', { name: file, selected: true })).toBeVisible();
  await expect(page.locator('[data-ui="excel-viewer.grid"] canvas >> visible=true').first()).toBeVisible();

  await ask(page, '월세도 추가해 줘');
  await expect(page.getByText(t('viewers:previewUpdatedToVersion', { version: 2 }))).toBeVisible();
  await page.getByRole('button', { name: t('viewers:previewShowPreviousVersion', { version: 1 }) }).click();
  await expect(page.getByText(t('viewers:previewViewingPreviousVersion', { version: 1 }))).toBeVisible();

  const kept = join(application.userData, file);
  await application.shell.answerNextDialog({ paths: [kept] });
  await answer.getByRole('button', { name: t('chat:artifactDownload') }).click();
  await expect.poll(() => application.shell.opened()).toEqual([kept]);
  expect((await readFile(kept)).subarray(0, 2).toString()).toBe('PK');
});
