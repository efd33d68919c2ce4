/*
 * Asks about the sample folder, then changes the cited document on disk and photographs the
 * evidence that the application still shows. The first scene does this once for each question of
 * the language. The second writes a table of its own, asks for a sum over some rows, and follows
 * the citation to its places, both while the file exists and after it is deleted. Both work in the
 * folder that openSample returns.
 */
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
    // Earlier answers stay on the page, so the article is picked by its question.
    const reference = page.locator('article').filter({ hasText: question }).getByRole('link').first();
    await expect(reference).toBeVisible();
    // The file may change only now: the link proves that the answer has already cited the old
    // text. The Markdown file is rewritten, not deleted, because its source is opened further
    // down.
    if (file.endsWith('.md')) await writeFile(join(folder, file), '# UK launch meeting\n\nOn 6 October.\n');
    else await rm(join(folder, file));
    const evidence = page.locator('[data-ui="viewer.evidence"]:visible');
    // Click and check are repeated together until the passage is in view. The short limit inside
    // makes a failed try end after a second, so that the next one clicks again.
    await expect(async () => {
      await reference.click();
      await expect(evidence.locator('[data-passage]').first()).toBeInViewport({ timeout: 1000 });
    }).toPass();
    // The ending names the picture: 2025-06-04 Launch meeting.md gives md. No language lists the
    // same ending twice, so no picture replaces another.
    const kind = file.split('.').at(-1) ?? '';
    if (kind === 'pdf' || kind === 'docx') await expect(evidence.locator('figure img')).toBeVisible();
    await take(page, kind, { everySize: kind !== 'pdf' });
    // The other documents are gone, so this one alone has a source to open. The new sentence in it
    // shows that the source is today's text, unlike the evidence.
    if (!file.endsWith('.md')) continue;
    await evidence.getByRole('button').first().click();
    await expect(page.getByText('On 6 October.')).toBeVisible();
    await take(page, 'source');
  }
});

/** A table of which an answer adds up some rows, which stand apart. */
const tables = {
  en: {
    file: 'Tool library.md',
    head: ['Tool', 'Shelf', 'Days'],
    rows: ['Saw | north | 3', 'Drill | south | 5', 'Axe | north | 2', 'Ladder | south | 4'],
    question: 'How many days were tools from the north shelf borrowed in total?',
  },
  ko: {
    file: '꽃집 직원.md',
    head: ['이름', '지점', '월급'],
    rows: [
      '한봄 | 마포 | 2,600,000원',
      '구가을 | 은평 | 2,500,000원',
      '오여름 | 마포 | 1,300,000원',
      '최겨울 | 은평 | 2,400,000원',
    ],
    question: '마포 지점 월급을 다 합치면 얼마야?',
  },
};

scene('several places of one document', async ({ open, take, t, language, service }) => {
  const page = await open('workspace', service.account);
  const folder = await openSample(page, language);
  const { file, head, rows, question } = tables[language];
  // Puts the outer bars around each row, so Saw | north | 3 becomes | Saw | north | 3 |. The
  // heading of the file is its name without the ending.
  const lines = [head.join(' | '), '--- | --- | ---', ...rows].map((line) => `| ${line} |`);
  await writeFile(join(folder, file), `# ${file.split('.')[0]}\n\n${lines.join('\n')}\n`);
  // The question has to wait until the new file is processed, or the answer could not draw on it.
  await expect(page.getByRole('treeitem', { name: file })).toHaveAttribute('data-state', 'COMPLETED');
  await questionField(page).fill(question);
  await questionField(page).press('Enter');
  const reference = page.locator('article').getByRole('link').first();
  await reference.click();
  await expect(page.getByRole('radiogroup', { name: t('viewers:citationLocationChoice') })).toBeVisible();
  await expect(page.locator('tr[data-citation-source-highlight]').first()).toBeVisible();
  await take(page, 'places', { everySize: true });
  const inChat = page.locator('[data-ui="chat.evidence"]');
  await inChat.getByRole('button').first().click();
  await expect(inChat.locator('tr[data-citation-source-highlight]')).toBeVisible();
  await take(page, 'calculation');
  // Pressed a second time to fold the calculation away before the file goes.
  await inChat.getByRole('button').first().click();
  await rm(join(folder, file));
  // The same link as before, but with the file deleted it leads to saved sections, not to places
  // in the document.
  await reference.click();
  const sections = page.getByRole('radiogroup', { name: t('viewers:evidencePanel.sections') });
  await sections.getByRole('radio').last().click();
  // The answer adds up rows 0 and 2, in English 3 + 2 = 5 days. The last section must therefore
  // hold row 2, whose first word is Axe, or 오여름 in Korean.
  await expect(page.locator('[data-ui="viewer.evidence"] tr[data-citation-source-highlight]')).toContainText(
    rows[2]?.split(' ')[0] ?? '',
  );
  await take(page, 'sections', { everySize: true });
});
