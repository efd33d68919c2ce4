/*
 * Pictures scheduled jobs as a list, in detail, while one is being created, while loading, after a
 * failure and with a result. The list and the detail come from prepared answers that the service
 * is told to give through `/dev/trouble`, built by jobsIn and runsIn from the texts of the
 * language. The last scene instead lets a chat create a real job and runs it. The service outlives
 * a single scene, so prepared answers and created jobs are removed at the end of the scene that
 * made them.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { TestClient } from '#service/testing/test-client.ts';
import type { LanguageCode } from '#shared/i18n/language.ts';
import type { ScheduledJob, ScheduledRun } from '#shared/service-api/scheduled-jobs.ts';
import { questionField } from '../steps/ask.ts';
import { openSample } from './open-sample.ts';
import { expect, scene } from './studio.ts';

/**
 * The pairs hold a title and then the words for its schedule; job() takes them apart in this
 * order. The scene also finds the card and the failure by these texts.
 */
const texts = {
  en: {
    minutes: ['Minutes of the week', 'Every Monday at 09:00'],
    minutesPrompt:
      'Summarize the minutes uploaded last week into decisions, open points and who takes care of them.',
    parts: ['Spare parts that run out', 'Weekdays at 17:30'],
    partsPrompt:
      'Compare the spare part stock with the orders of the past four weeks\nand list what runs out.',
    terms: ['New contracts against our terms', 'Monthly on the 1st at 08:00'],
    termsPrompt:
      'Read new contracts in the Contracts folder and point out clauses that differ from our usual terms.',
    failure: 'Spare part stock.tsv is open in another program and could not be read.',
  },
  ko: {
    minutes: ['주간 회의록 정리', '매주 월요일 09:00'],
    minutesPrompt: '지난주에 올라온 회의록을 결정 사항, 남은 일, 담당자로 정리해 줘.',
    parts: ['곧 떨어질 부품', '평일 17:30'],
    partsPrompt: '부품 재고를 최근 4주 주문과 비교해서\n곧 떨어질 부품을 알려 줘.',
    terms: ['새 계약서 검토', '매월 1일 08:00'],
    termsPrompt: '계약 폴더의 새 계약서를 읽고 우리 표준 약관과 다른 조항을 짚어 줘.',
    failure: '부품 재고.tsv 파일이 다른 프로그램에서 열려 있어 읽지 못했습니다.',
  },
};

/**
 * Gives three jobs in different states: an active one with a finished run, an active one that
 * failed twice in a row, and a paused one without a next run. `year` is declared further down,
 * which works because the function is called only after the module has been evaluated.
 */
function jobsIn(language: LanguageCode): ScheduledJob[] {
  const { minutes, minutesPrompt, parts, partsPrompt, terms, termsPrompt } = texts[language];
  // The changes are spread last and so win over the defaults. The first job keeps id 1, and the
  // others must bring an id of their own.
  const job = (
    [title = '', schedule_text = '']: string[],
    prompt: string,
    changes: Partial<ScheduledJob>,
  ) => ({
    id: 1,
    title,
    prompt,
    schedule_text,
    status: 'active' as const,
    project_id: 1,
    timezone: 'Asia/Seoul',
    next_run_at: null,
    created_at: `${year}-05-12T10:14:00Z`,
    created_via: 'api' as const,
    latest_run: null,
    unseen_runs: 0,
    consecutive_failures: 0,
    source_conversation_id: null,
    ...changes,
  });
  // The id 2 of the second job is also part of the path under which the scene offers the runs, so
  // both have to stay equal.
  return [
    job(minutes, minutesPrompt, {
      unseen_runs: 1,
      next_run_at: `${year}-06-16T09:00:00Z`,
      latest_run: run({ finished_at: `${year}-06-09T09:02:00Z` }),
    }),
    job(parts, partsPrompt, {
      id: 2,
      unseen_runs: 1,
      created_via: 'chat',
      source_conversation_id: 3,
      consecutive_failures: 2,
      next_run_at: `${year}-06-11T17:30:00Z`,
      latest_run: run({ status: 'failed', finished_at: `${year}-06-10T17:31:00Z` }),
    }),
    job(terms, termsPrompt, {
      id: 3,
      status: 'paused',
      latest_run: run({ finished_at: `${year}-06-01T08:04:00Z` }),
    }),
  ];
}

/**
 * Keeps the prepared dates in the current year whenever the scenes are played.
 */
const year = new Date().getFullYear();

/**
 * Fills in a completed, scheduled run of job 2 that has been seen; whatever the caller passes
 * replaces these values.
 */
function run(changes: Partial<ScheduledRun>): ScheduledRun {
  return {
    id: 1,
    job_id: 2,
    job_title: null,
    status: 'completed',
    trigger: 'schedule',
    conversation_id: 4,
    scheduled_for: `${year}-06-10T17:30:00Z`,
    started_at: null,
    finished_at: null,
    seen_at: `${year}-06-10T17:30:00Z`,
    attempt: 1,
    error: null,
    ...changes,
  };
}

/**
 * The runs of one job, newest first, with ids from 5 down to 1. They cover running, failed,
 * completed and missed, started by schedule or by hand. The running and the missed one have no
 * conversation to open.
 */
function runsIn(language: LanguageCode): ScheduledRun[] {
  return [
    run({ id: 5, status: 'running', trigger: 'manual', conversation_id: null }),
    run({
      id: 4,
      status: 'failed',
      finished_at: `${year}-06-10T17:31:00Z`,
      attempt: 2,
      error: texts[language].failure,
    }),
    run({ id: 3, finished_at: `${year}-06-09T17:32:00Z` }),
    run({ id: 2, trigger: 'manual', finished_at: `${year}-06-09T11:06:00Z` }),
    run({ id: 1, status: 'missed', conversation_id: null }),
  ];
}

/** In a workspace that shows a folder. */
async function openJobs(page: Page, folder: string, name: string): Promise<void> {
  // mkdir rejects when the folder exists already, so this can be done only once in the same parent
  // folder.
  const path = join(folder, 'Dawnwhale');
  await mkdir(path);
  await page.goto(`${page.url()}?projectPath=${encodeURIComponent(path)}`);
  // Waits until the page has settled on a single heading before the navigation is used.
  await expect(page.getByRole('heading')).toHaveCount(1);
  await page.getByRole('button', { name }).click();
}

scene('jobs', async ({ open, take, t, service, language, folder }) => {
  const client = new TestClient(service);
  // Has the service give a prepared body to GET requests for a path. The high count leaves room
  // for a page that asks again and again while the pictures are taken.
  const answer = (path: string, body: object) =>
    client.post('/dev/trouble', { path, method: 'GET', times: 1000, effect: { kind: 'answer', body } });
  // Both answers have to be in place before the page opens, or it could show the account's real
  // jobs.
  await answer('/core/scheduled-jobs', { jobs: jobsIn(language) });
  await answer('/core/scheduled-jobs/2/runs', { runs: runsIn(language) });
  const page = await open('workspace', service.account);
  await openJobs(page, folder, t('common:navigation.scheduled'));
  const cards = page.locator('[data-ui="scheduled-job-card.root"]');
  await expect(cards).toHaveCount(3);
  await take(page, 'list', { everySize: true });

  await cards
    .first()
    .getByRole('button', { name: t('scheduledJobs:card.menu') })
    .click();
  await take(page, 'menu');
  // Closes the menu, which would otherwise lie over the tabs that are clicked next.
  await page.keyboard.press('Escape');
  await page.getByRole('tab', { name: t('scheduledJobs:tabs.templates') }).click();
  await take(page, 'templates');
  await page.getByRole('tab', { name: t('scheduledJobs:tabs.mine') }).click();

  // Opens the second job by its title, as runs have been prepared for that one only. The failure
  // text then shows that they have arrived.
  await cards.filter({ hasText: texts[language].parts[0] }).getByRole('heading').click();
  await expect(page.getByText(texts[language].failure)).toBeVisible();
  await take(page, 'detail', { everySize: true });
  await page.getByRole('button', { name: t('scheduledJobs:actions.delete') }).click();
  await take(page, 'delete');
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: t('scheduledJobs:actions.edit') }).click();
  await take(page, 'edit');
  // Takes the prepared answers back; the service goes on to serve the other scenes of this worker.
  await client.delete('/dev/trouble');
});

// Nothing is prepared here, so the account must really be without jobs. That is why the scene that
// creates one deletes it again.
scene('no jobs yet', async ({ open, take, t, service, folder }) => {
  const page = await open('workspace', service.account);
  await openJobs(page, folder, t('common:navigation.scheduled'));
  await expect(page.getByText(t('scheduledJobs:empty.title'))).toBeVisible();
  await take(page, 'empty');
  await page.getByRole('button', { name: t('scheduledJobs:newJob') }).click();
  await take(page, 'new', { everySize: true });
  await page.getByRole('button', { name: t('scheduledJobs:form.frequencyLabel') }).click();
  await take(page, 'frequency');
  await page.getByRole('option', { name: t('scheduledJobs:form.frequency.weekly') }).click();
  await take(page, 'new-weekly');
  // Choosing an option closes the list, so it is opened again for the next frequency.
  await page.getByRole('button', { name: t('scheduledJobs:form.frequencyLabel') }).click();
  await page.getByRole('option', { name: t('scheduledJobs:form.frequency.monthly') }).click();
  await take(page, 'new-monthly');
  await page.getByRole('radio', { name: t('scheduledJobs:form.once') }).check();
  await take(page, 'new-once');
});

scene('jobs that do not come', async ({ open, take, t, service, folder }) => {
  const client = new TestClient(service);
  const path = '/core/scheduled-jobs';
  const effect = { kind: 'status', status: 500 };
  const page = await open('workspace', service.account);
  // The first entry holds the request back for 5000 ms before it fails, which gives time to
  // picture the loading state. The second lets later attempts fail without that delay.
  await client.post('/dev/trouble', { path, delay_ms: 5000, effect });
  await client.post('/dev/trouble', { path, times: 100, effect });
  await openJobs(page, folder, t('common:navigation.scheduled'));
  // Has to stay well below the 5000 ms above, since the loading state is pictured in dark and in
  // light before the failure appears.
  await page.waitForTimeout(600);
  await take(page, 'loading');
  await expect(page.getByText(t('scheduledJobs:loadFailed'))).toBeVisible();
  await take(page, 'failure');
  await client.delete('/dev/trouble');
});

const asked = {
  en: 'Every day at 9 am, tell me when the purifier goes on sale.',
  ko: '매일 아침 9시에 사무실 월세가 얼마인지 알려 줘',
};

// Follows a job from the sentence that creates it to the conversation that holds its result. The
// client is signed in because it reads, runs and deletes jobs of the account.
scene('what a job has found out', async ({ open, take, t, service, language }) => {
  const client = await TestClient.signedIn(service);
  const page = await open('workspace', service.account);
  await openSample(page, language);
  await questionField(page).fill(asked[language]);
  await questionField(page).press('Enter');
  const jobs = async () => (await client.get('/core/scheduled-jobs')).body.jobs;
  // Expects exactly one job, so one left over from an earlier scene would make this fail.
  await expect.poll(jobs).toHaveLength(1);
  const [{ id }] = await jobs();
  // Starts the job at once, as its own schedule would only do so at nine in the morning.
  await client.post(`/core/scheduled-jobs/${id}/run`, {});
  await page.getByRole('button', { name: t('common:navigation.scheduled') }).click();
  await page.locator('[data-ui="scheduled-job-card.root"]').getByRole('heading').click();
  await page.getByRole('button', { name: t('scheduledJobs:actions.openConversation') }).click();
  // The run goes on while the page is being led here, so its completion is awaited before the
  // picture.
  await expect(page.getByText(t('scheduledJobs:resultCard.completed'))).toBeVisible();
  await take(page, 'result', { everySize: true });
  // Leaves the account without jobs, as this scene in the next language and the one for the empty
  // list need it.
  await client.delete(`/core/scheduled-jobs/${id}`);
});
