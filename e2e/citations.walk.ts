import { cp, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { createMultibyteEncoder } from '@exodus/bytes/multi-byte.js';
import type { Page } from '@playwright/test';
import { projectRoot } from '#scripts/lib/project.ts';
import { makeScan } from '#service/testing/make-scan.ts';
import type { Application } from './application.ts';
import { expect, test } from './fixtures.ts';
import { ask } from './steps/ask.ts';
import { placeOfMark } from './steps/marked-cells.ts';
import { signIn } from './steps/sign-in.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

/** What is asked, the document that tells it, and the words or cells that are marked there. */
const questions = [
  ['결혼하면 휴가 며칠 받아?', '취업규칙.pdf', '본인 결혼5일50만 원'],
  ['우리 사무실 월세가 얼마지?', '사무실 임대차 계약서.docx', '월 임대료는 420만 원'],
  ['How many units do we want to sell in 2026?', 'Market plan.pptx', '202614,000£3.2 million'],
  ['제주도까지 배송하는 데 며칠이나 걸려?', '물류 위탁 계약서.hwpx', '제주와 도서 지역은 4일'],
  ['How long are humidifiers under warranty?', 'Returns and warranty.html', 'humidifiers for two'],
  ['How long do we keep database backups?', 'Server room runbook.md', 'kept for 35 days'],
  ['고객 상담 기록은 언제까지 보관하나?', '개인정보 처리방침.txt', '고객 상담 기록은 3년'],
  ['출입카드 잃어버리면 어떻게 해?', '신입사원 안내.txt', '카드를 잃어버리면'],
  ['What does the ice purifier cost in British shops?', 'UK price list 2025.xlsx', 'Appliances · Rows 3'],
  ['압축기 하나 바꾸는 데 부품값이 얼마야?', '수리 부품 단가표.xls', '부품 단가 · Rows 7'],
  ['How many drip trays are left on the shelf?', 'Spare part stock.tsv', 'Sheet1 · Rows 5'],
  ['DW-26202 주문은 어떤 제품이야?', '2025 상반기 주문.csv', 'Sheet1 · Rows 1204'],
  ['Why did the lorry driver have to wait?', 'Delivery note 4471.png', ''],
  ['입수 밸브는 몇 개 들어왔어?', '납품 확인서.pdf', ''],
] as const;

/** Signs in for the first time and connects the folder. */
async function connect({ application, account, folder }: Newcomer): Promise<Page> {
  await application.start();
  const page = await signIn(application, account);
  await application.shell.answerNextDialog({ paths: [folder] });
  await page.getByRole('button', { name: t('content:mainContent.selectFolderFromComputer') }).click();
  return page;
}

interface Newcomer {
  application: Application;
  account: { email: string; password: string };
  folder: string;
}

/** In a new conversation. Answers with the first reference of the answer. */
async function askAnew(page: Page, question: string) {
  const begin = page.getByRole('button', { name: t('chat:newChat') });
  if (await page.locator('article').count()) await begin.click();
  await ask(page, question);
  return page.locator('article').getByRole('link').first();
}

/** Others may stay in place behind it. */
const documentOnView = (page: Page) => page.locator('main [data-on-view="true"]');

/** The words that are marked in the document on view; of a page that is drawn, those under the marks. */
function readMarked(page: Page): Promise<string> {
  return documentOnView(page).evaluate((main) => {
    const frame = main.querySelector('iframe')?.contentDocument;
    const marks = [...(frame ?? main).querySelectorAll('mark[data-passage]')];
    const words = marks.map(({ textContent }) => textContent).join('');
    if (words) return words;
    const places = marks.map((mark) => mark.getBoundingClientRect());
    const range = document.createRange();
    let covered = '';
    for (const span of main.querySelectorAll('.textLayer span')) {
      const text = span.firstChild;
      if (!(text instanceof Text)) continue;
      for (let i = 0; i < text.length; i++) {
        range.setStart(text, i);
        range.setEnd(text, i + 1);
        const { x, y, width, height } = range.getBoundingClientRect();
        const [middleX, middleY] = [x + width / 2, y + height / 2];
        const isCovered = places.some(
          (place) =>
            place.left < middleX && middleX < place.right && place.top < middleY && middleY < place.bottom,
        );
        if (isCovered) covered += text.data[i];
      }
    }
    return covered;
  });
}

test('the first reference of an answer leads to the cited words, whatever document they stand in', async ({
  application,
  service,
  folder,
}) => {
  await cp(join(projectRoot, 'service/samples'), folder, { recursive: true });
  const note = join(folder, '스캔/납품 확인서');
  await writeFile(`${note}.pdf`, await makeScan(`${note}.jpg`));
  await rm(`${note}.jpg`);
  const guide = join(folder, '인사/신입사원 안내.txt');
  await writeFile(guide, createMultibyteEncoder('euc-kr')(await readFile(guide, 'utf8')));

  const page = await connect({ application, account: service.account, folder });
  // A busy machine reads so many documents, two of them scans, for longer than single steps may take.
  await expect(page.getByText('Done 34')).toBeVisible({ timeout: 400_000 });

  for (const [question, file, marked] of questions) {
    await test.step(file, async () => {
      const reference = await askAnew(page, question);
      await reference.click();
      await expect(page.getByRole('tab', { name: file, selected: true })).toBeVisible();
      if (/\.(xlsx?|[ct]sv)$/.test(file)) {
        await expect(page.getByRole('status')).toContainText(marked);
        await expect.poll(() => placeOfMark(page.locator('main'))).toBeGreaterThan(0);
        return;
      }
      const shown = documentOnView(page);
      const document = file.endsWith('.html') ? shown.frameLocator('iframe') : shown;
      await expect(document.locator('mark[data-passage]').first()).toBeInViewport({ ratio: 1 });
      await expect.poll(() => readMarked(page)).toContain(marked);
      const bookmark = shown.locator('[data-ui="viewer.bookmark"]');
      await expect(bookmark).toBeInViewport({ ratio: 1 });
      await expect(bookmark).toHaveText((await reference.textContent()) ?? '');
    });
  }

  const moved = join(folder, '인사/처리방침.txt');
  await rename(join(folder, '제품/개인정보 처리방침.txt'), moved);
  const reference = await askAnew(page, '고객 상담 기록은 언제까지 보관하나?');
  const entry = page.getByRole('treeitem', { name: '처리방침.txt', exact: true });
  await expect(entry).toHaveAttribute('data-state', 'COMPLETED');
  await reference.click();
  await expect(page.getByRole('tab', { name: '처리방침.txt', exact: true, selected: true })).toBeVisible();
  await expect.poll(() => readMarked(page)).toContain('고객 상담 기록은 3년');
  await rm(moved);
  await expect(entry).toBeHidden();
  await expect(page.getByText(t('viewers:fileNotInFolder'))).toBeVisible();
  await reference.click();
  await expect(page.getByText(t('viewers:evidencePanel.sourceChanged'))).toBeVisible();
  await expect.poll(() => readMarked(page)).toContain('고객 상담 기록은 3년');
});
