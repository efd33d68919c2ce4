import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { read as readWorkbook } from '@e965/xlsx';
import type { Page } from '@playwright/test';
import { serveTestWebsites, testCertificateEnv } from '#chromium-shell/testing/test-websites.ts';
import { refusal } from '#service/testing/scripted-model.ts';
import { expect } from './fixtures.ts';
import { ask } from './steps/ask.ts';
import { openProject } from './steps/open-project.ts';
import { pressUntilGone } from './steps/press-until-gone.ts';
import { test } from './steps/scripted-model.ts';
import { LABORATORY, waterLaboratory } from './steps/water-laboratory.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

test.use({ environment: testCertificateEnv });

const part = (page: Page, name: string) => page.locator(`[data-ui="${name}"]`);

test('a language model cites, writes a canvas anew, calculates in a workbook and sends a form once it may', async ({
  application,
  service,
  folder,
  script,
}) => {
  const { site, received } = waterLaboratory('en');
  const sites = await serveTestWebsites({ [LABORATORY]: site });
  const documents = { 'Lease.txt': 'The lease ends on 31 May 2031.' };
  const page = await openProject({ application, service, folder }, documents, sites.switches);
  const answer = page.locator('article').last();

  script.push(
    () => ({ thinks: 'I should look.', calls: [['search_documents', { about: 'end of the lease' }]] }),
    (found) => ({ says: `It ends in May [${/p\d+/.exec(found)?.[0]} "31 May 2031"].` }),
  );
  await ask(page, 'When does the lease end?');
  await answer.getByRole('link').first().click();
  await expect(page.getByRole('tab', { name: 'Lease.txt', selected: true })).toBeVisible();

  script.push(() => ({
    calls: [['write_canvas', { title: 'Notice', content: '# Notice\n\nWe leave in May.' }]],
  }));
  await ask(page, 'Write a notice');
  const canvas = part(page, 'canvas-editor.page');
  await expect(canvas).toContainText('We leave in May.');
  script.push(() => ({ calls: [['change_canvas', { new_text: '# Farewell\n\nWe have left.' }]] }));
  await ask(page, 'Write it anew');
  await expect(canvas).toHaveText(/Farewell\s*We have left\./);

  // Beside a canvas the chat is narrow: a wide table scrolls, and its numbers stay whole.
  const amounts = Array.from({ length: 8 }, (_, i) => `${i + 1},250,000`);
  script.push(() => ({
    says: [amounts.map((_, i) => `Month ${i + 1}`), amounts.map(() => '---'), amounts]
      .map((row) => `| ${row.join(' | ')} |`)
      .join('\n'),
  }));
  await ask(page, 'What did we earn?');
  const linesOf = (cell: Element) => {
    const content = document.createRange();
    content.selectNodeContents(cell);
    return content.getClientRects().length;
  };
  expect(await answer.getByRole('cell', { name: '1,250,000' }).first().evaluate(linesOf)).toBe(1);

  const costs = '| Item | Price |\n|---|---|\n| Van | 300 |\n| Boxes | 45 |\n| Total | =SUM(B2:B3) |';
  const totalIn = async (name: string) => {
    const kept = join(application.userData, name);
    await application.shell.answerNextDialog({ paths: [kept] });
    await answer.getByRole('button', { name: t('chat:artifactDownload') }).click();
    await expect.poll(() => application.shell.opened()).toContain(kept);
    const { SheetNames, Sheets } = readWorkbook(await readFile(kept));
    return Sheets[SheetNames[0] ?? '']?.B4?.v;
  };
  script.push(() => ({ calls: [['make_file', { name: 'Move', format: 'xlsx', content: costs }]] }));
  await ask(page, 'What does the move cost?');
  expect(await totalIn('before.xlsx')).toBe(345);
  const change = { name: 'Move.xlsx', old_text: '| Van | 300 |', new_text: '| Van | 400 |' };
  script.push(() => ({ calls: [['change_file', change]] }));
  await ask(page, 'The van costs 400');
  await expect(answer).toContainText('Done.');
  expect(await totalIn('after.xlsx')).toBe(445);

  const refOf = (shown: string, name: string) =>
    new RegExp(`${name}[^\\n]*?\\[ref=(\\w+)\\]`).exec(shown)?.[1];
  script.push(
    () => ({ calls: [['browser_navigate', { url: `https://${LABORATORY}/request` }]] }),
    (shown) => ({ calls: [['browser_type', { ref: refOf(shown, 'Product'), text: 'GW-200' }]] }),
    (shown) => ({ calls: [['browser_click', { ref: refOf(shown, 'Send request') }]] }),
    (shown) => ({ says: `Sent: ${/\d{4}/.exec(shown.slice(shown.indexOf('number is')))?.[0]}` }),
  );
  await ask(page, `Request a certificate for the GW-200 at https://${LABORATORY}/request`);
  await expect(part(page, 'embedded-browser.confirmation')).toContainText('Send request');
  expect(received).toEqual([]);
  await pressUntilGone(part(page, 'embedded-browser.allow'));
  await expect(answer).toContainText('Sent: 4471');
  expect(received).toEqual([expect.stringContaining('GW-200')]);
});

test('whatever a model or its server does wrong, people get an answer or the reason, and keep their question', async ({
  application,
  service,
  folder,
  script,
  props,
}) => {
  const rules = 'Rule: nobody feeds the geese. '.repeat(100);
  const documents = { 'Lease.txt': 'The lease ends on 31 May 2031.', 'Rules.txt': rules };
  const page = await openProject({ application, service, folder }, documents);
  const answer = page.locator('article').last();

  props.push({ error: { message: 'Loading model' } });
  script.push(() => ({ says: '<think>Who is it?</think>Hello <tool_call>{"name": "x"}</tool_call>there' }));
  await ask(page, 'Hello');
  await expect(answer).toContainText(t('chat:activity.tools.loadModel'));
  await expect(answer).toContainText(/Hello\s+there/);
  await expect(answer).not.toContainText(/Who|name/);

  let told = '';
  script.push(
    () => ({ calls: [['read_document', { document: 'Rules.txt', section: 0 }]] }),
    () => refusal(400, 'request (5408 tokens) exceeds the available context size (4096 tokens)'),
    (shortened) => {
      told = shortened;
      return { says: 'Leave the geese alone.' };
    },
  );
  await ask(page, 'What are the rules?');
  await expect(answer).toContainText('Leave the geese alone.');
  expect(told).toContain('no room for more');

  script.push(
    () => refusal(400, 'gemma3 does not support tools'),
    () => ({ says: 'In May, that is.' }),
  );
  await ask(page, 'When does the lease end?');
  await expect(answer).toContainText(/The lease ends on 31 May 2031\..*In May, that is\./s);

  script.push(() => ({ says: 'The geese are grey. '.repeat(500) }));
  await ask(page, 'Tell me about the geese');
  await expect(answer).toContainText('It came to no end.');

  script.push(() => refusal(401, 'Wrong key'));
  await ask(page, '거위는 무슨 색이야?');
  await expect(answer).toContainText('모델 qwen3이(가) 답하지 못했습니다. 모델 서버의 답: "Wrong key"');
  script.push(() => ({ says: '회색입니다.' }));
  await answer.getByRole('button', { name: t('common:retry') }).click();
  await expect(answer).toContainText('회색입니다.');
  await expect(answer).toContainText('거위는 무슨 색이야?');
});
