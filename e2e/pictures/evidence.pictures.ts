import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { questionField } from '../steps/ask.ts';
import { openSample } from './open-sample.ts';
import { expect, scene } from './studio.ts';

/** What is asked, and the document that is rewritten or deleted after it has answered. */
const questions = {
  en: [
    ['When does the purifier go on sale?', '2025-06-04 Launch meeting.md'],
    ['What does the ice purifier cost in British shops?', 'UK price list 2025.xlsx'],
    ['How can either party end the distribution agreement?', 'Distribution agreement.pdf'],
  ],
  ko: [['우리 사무실 월세가 얼마지?', '사무실 임대차 계약서.docx']],
} as const;

scene('what an answer cited before its document changed', async ({ open, take, language, service }) => {
  const page = await open('workspace', service.account);
  const folder = await openSample(page, language);
  for (const [question, file] of questions[language]) {
    await questionField(page).fill(question);
    await questionField(page).press('Enter');
    const reference = page.locator('article').filter({ hasText: question }).getByRole('link').first();
    await expect(reference).toBeVisible();
    if (file.endsWith('.md')) await writeFile(join(folder, file), '# UK launch meeting\n\nOn 6 October.\n');
    else await rm(join(folder, file));
    const evidence = page.locator('[data-ui="viewer.evidence"]:visible');
    await expect(async () => {
      await reference.click();
      await expect(evidence.locator('[data-passage]').first()).toBeInViewport({ timeout: 1000 });
    }).toPass();
    const kind = file.split('.').at(-1) ?? '';
    await take(page, kind, { everySize: kind !== 'pdf' });
    if (!file.endsWith('.md')) continue;
    await evidence.getByRole('button').first().click();
    await expect(page.getByText('On 6 October.')).toBeVisible();
    await take(page, 'source');
  }
});
