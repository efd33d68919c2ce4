import { SAMPLE_LOGIN } from '#service/databases/sample-server/sample-login.ts';
import { TestClient } from '#service/testing/test-client.ts';
import { questionField } from '../steps/ask.ts';
import { openSample } from './open-sample.ts';
import { expect, scene } from './studio.ts';

const texts = {
  en: {
    sought: 'price',
    question: 'How much notice ends the distribution agreement?',
    nowhere: 'Where is the moon?',
    unclear: 'UK?',
    file: 'Make a spreadsheet of the price list',
    slides: 'Make a presentation of the market plan',
    rows: 'Which parts are below 50 in stock?',
    sums: 'What were the sales by region in 2025?',
  },
  ko: {
    sought: '계약',
    question: '사무실 월세가 얼마야?',
    nowhere: '펭귄은 어디에 살아?',
    unclear: '계약서 보여줘',
    file: '렌탈 약관을 엑셀로 만들어 줘',
    slides: '렌탈 약관으로 발표 자료를 만들어 줘',
    rows: '재고가 50개 미만인 부품은?',
    sums: '2025년 지역별 매출은?',
  },
};

scene('questions about a folder', async ({ open, take, t, language, service }) => {
  const { sought, question } = texts[language];
  const page = await open('workspace', service.account);
  await openSample(page, language);
  const field = questionField(page);
  await field.pressSequentially(`@${sought}`);
  await expect(page.getByRole('option').first()).toBeVisible();
  await take(page, 'home');
  await field.press('Escape');
  const mode = page
    .getByRole('button', { name: t('chat:answerModeSelected', { mode: t('chat:answerModeStandard') }) })
    .locator('visible=true');
  await mode.click();
  await take(page, 'modes');
  await page.keyboard.press('Escape');

  await field.fill(question);
  await field.press('Enter');
  const references = page.locator('article').getByRole('link');
  await expect(references.first()).toBeVisible();
  await expect(page.getByRole('button', { name: t('chat:sendMessage') })).toBeVisible();
  await take(page, 'answer', { everySize: true });
  const evidence = page.locator('[data-ui="chat.evidence"]');
  await evidence.getByRole('button').click();
  await expect(evidence.locator('mark').first()).toBeVisible();
  await take(page, 'evidence', { everySize: true });
  await evidence.getByRole('button', { expanded: true }).click();

  await page.getByRole('button', { name: t('chat:activity.heading.completed') }).click();
  const reading = page.locator('[data-ui="chat.activity.call"]').last();
  await reading.hover();
  await reading.getByRole('button').click();
  await expect(page.locator('[data-ui="chat.activity.response"] header')).toBeVisible();
  await take(page, 'activity');

  await references.first().click();
  await expect(page.locator('[data-passage]').first()).toBeInViewport();
  await take(page, 'source', { everySize: true });
  await page
    .getByRole('navigation')
    .getByRole('button', { name: t('common:navigation.chat') })
    .click();
  await expect(page.getByRole('button', { name: question })).toBeVisible();
  await take(page, 'source-and-history');

  await page.keyboard.press('Escape');
  await page.locator('[data-ui="project-header.root"]').hover();
  const groups = page.getByRole('button', { name: t('common:scopeGroup.modeToggle') });
  await groups.click();
  await expect(page.getByText(t('common:scopeGroup.promptOverlay.missingActiveGroup.title'))).toBeVisible();
  await take(page, 'no-group');
  // The next scene finds the application as this one did.
  await groups.click();
});

scene('what else may come for an answer', async ({ open, take, t, language, service }) => {
  const { question, nowhere, unclear, file, slides } = texts[language];
  const page = await open('workspace', service.account);
  await openSample(page, language);
  const field = questionField(page);
  const ask = async (text: string) => {
    await field.fill(text);
    await field.press('Enter');
    await expect(page.getByRole('heading', { level: 2, name: text, exact: true })).toBeVisible();
    await expect(page.getByRole('button', { name: t('chat:sendMessage') })).toBeVisible();
  };
  await ask(file);
  await take(page, 'file');
  await ask(slides);
  await page.getByText(t('chat:presentationDraft')).click();
  await expect(page.getByText(t('chat:presentationSemanticBoundary'))).toBeVisible();
  await expect(page.getByText(t('viewers:preparingPreview'))).toBeHidden();
  await take(page, 'draft');
  await ask(unclear);
  await take(page, 'asking-back');
  await page.getByRole('button', { name: t('chat:newChat') }).click();
  await ask(nowhere);
  await page.getByRole('button', { name: t('chat:blockEvidence.show', { count: 1 }) }).click();
  await expect(page.getByText(t('chat:blockEvidence.observation.search'))).toBeVisible();
  await take(page, 'nothing-found');
  await ask(`${question} ${nowhere}`);
  await page.locator('[data-ui="chat.plan"]').getByRole('button').click();
  await take(page, 'tasks', { everySize: true });
  const path = '/core/conversations/*/runs';
  await new TestClient(service).post('/dev/trouble', { path, effect: { kind: 'run', fails: true } });
  await ask(question);
  await expect(page.getByRole('alert')).toBeVisible();
  await take(page, 'failure');
});

scene('questions that wait', async ({ open, take, t, language, service }) => {
  const { question, next } = waitingTexts[language];
  const page = await open('workspace', service.account);
  await openSample(page, language);
  const client = await TestClient.signedIn(service);
  const path = '/core/conversations/*/runs';
  await client.post('/dev/trouble', {
    path,
    delay_ms: 600_000,
    times: 4,
    effect: { kind: 'run', fails: false },
  });
  const field = questionField(page);
  const ask = async (text: string) => {
    await field.fill(text);
    await field.press('Enter');
    await expect(page.getByText(text, { exact: true })).toBeVisible();
  };
  await ask(question);
  for (const text of next) await ask(text);
  await page.getByText(next[1], { exact: true }).hover();
  await take(page, 'waiting', { everySize: true });
  await page
    .getByRole('button', { name: t('chat:steering.edit') })
    .last()
    .click();
  await take(page, 'waiting-edited');
  await field.press('Escape');

  for (let i = 0; i < 3; i++) {
    await page.getByRole('button', { name: t('chat:newChat') }).click();
    await ask(question);
  }
  await ask(next[0]);
  const slots = page.locator('[aria-haspopup="menu"]').filter({ hasText: t('project:chatSlots') });
  await expect(slots).toBeVisible();
  await slots.click();
  await take(page, 'waiting-for-slot');
  await page.keyboard.press('Escape');

  await page
    .getByRole('button', { name: t('chat:steering.cancel') })
    .first()
    .click();
  // The answers that were held up end, so that the next scene finds the service idle.
  await client.delete('/dev/trouble');
});

const waitingTexts = {
  en: {
    question: 'How much notice ends the distribution agreement?',
    next: ['Does the insurance cover the stickers?', 'Write the notice to Wrenfold'],
  },
  ko: { question: '사무실 월세가 얼마야?', next: ['보증금은 언제 돌려받아?', '관리비는 얼마나 올랐어?'] },
} as const;

scene('answers out of business databases', async ({ open, take, t, language, service }) => {
  const client = await TestClient.signedIn(service);
  await client.put('/databases/servers/sample/account', SAMPLE_LOGIN);
  const page = await open('workspace', service.account);
  await openSample(page, language);
  const field = questionField(page);
  for (const [state, question] of [
    ['database-rows', texts[language].rows],
    ['database-sums', texts[language].sums],
  ] as const) {
    await field.fill(question);
    await field.press('Enter');
    await expect(page.locator('article').last().getByRole('row').first()).toBeVisible();
    await expect(page.getByRole('button', { name: t('chat:sendMessage') })).toBeVisible();
    await take(page, state, { everySize: state === 'database-sums' });
  }
  // Other scenes ask documents alone.
  await client.delete('/databases/servers/sample/account');
});
