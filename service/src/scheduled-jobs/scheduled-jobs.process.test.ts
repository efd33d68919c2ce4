/*
 * Tests scheduled jobs from outside, by HTTP requests to a real service process that all tests
 * here share. Account, project and document are made once, while the jobs are deleted before each
 * test. Two tools replace waiting: trouble that is announced in advance holds up or spoils coming
 * runs, and a restart with an altered database makes a job overdue. After either, untilOver()
 * polls until the newest run has finished.
 */
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { ScheduledInbox, ScheduledJob, ScheduledRun } from '#shared/service-api/scheduled-jobs.ts';
import { askIn, askQuestion } from '../testing/ask-question.ts';
import { type ServiceProcess, startServiceProcess } from '../testing/start-service-process.ts';
import { TestClient } from '../testing/test-client.ts';
import { addDocuments, createProject } from '../testing/test-documents.ts';

const jobsPath = '/core/scheduled-jobs';
const MINUTE = 60_000;

let service: ServiceProcess;
let client: TestClient;
let projectId: number;
beforeAll(async () => {
  service = await startServiceProcess();
  client = await TestClient.signedIn(service);
  projectId = await createProject(client);
  // The rent of 80만 원 that tests look for in answers comes from this document.
  await addDocuments(client, projectId, [
    { filename: '계약.txt', content: '보증금은 5천만 원이고 월세는 80만 원이다.' },
  ]);
});
// Jobs left by the test before would use up places under the limit of ten, which the last test
// fills exactly.
beforeEach(async () => {
  const { jobs } = (await client.get(jobsPath)).body;
  for (const { id } of jobs) await client.delete(`${jobsPath}/${id}`);
});
afterAll(() => service.stop());

/** Daily and half a day away, so that none is due by itself while the tests run. */
const cron = `0 ${(new Date().getUTCHours() + 12) % 24} * * *`;

/**
 * Fields in `more` win. An explicit `cron: undefined` therefore removes the daily pattern and
 * makes room for a `run_at`.
 */
const newJob = (more: object = {}) => ({
  title: 'Rent',
  prompt: '월세가 얼마야?',
  project_id: projectId,
  timezone: 'UTC',
  cron,
  ...more,
});
/**
 * Close enough that a test barely waits. Should the moment have passed when the request arrives,
 * firstRun still accepts it for a minute.
 */
const soon = () => new Date(Date.now() + 200).toISOString();
const add = async (more?: object): Promise<ScheduledJob> => (await client.post(jobsPath, newJob(more))).body;
/**
 * Searches the list, as the routes offer no reading of a single job.
 */
const read = async (id: number): Promise<ScheduledJob> =>
  (await client.get(jobsPath)).body.jobs.find((one: ScheduledJob) => one.id === id);
const runsOf = async (id: number): Promise<ScheduledRun[]> =>
  (await client.get(`${jobsPath}/${id}/runs`)).body.runs;
const inbox = async (query = ''): Promise<ScheduledInbox> =>
  (await client.get(`${jobsPath}/inbox${query}`)).body;
const runNow = async (id: number): Promise<ScheduledRun> => (await client.post(`${jobsPath}/${id}/run`)).body;

/** Runs in the middle of which something happens wait for it, or fail. */
const meetRuns = (trouble: object) =>
  client.post('/dev/trouble', { path: '/core/conversations/*/runs', ...trouble });
/**
 * An hour is far longer than untilOver() waits, so a held run stays unfinished until the test
 * stops it or ends.
 */
const hold = { delay_ms: 60 * MINUTE, effect: { kind: 'run', fails: false } };

/**
 * Looks at the newest run only, so the run in question has to exist already if the job has older
 * ones; otherwise a finished older one is returned at once. Throwing makes waitFor try again, and
 * after a minute the last status appears in the error.
 */
async function untilOver(id: number): Promise<ScheduledRun> {
  return vi.waitFor(
    async () => {
      const [run] = await runsOf(id);
      if (!run?.finished_at) throw new Error(`The run is ${run?.status}`);
      return run;
    },
    { interval: 20, timeout: MINUTE },
  );
}

/** Kills the service and starts it again as if the job had been due so long ago. */
async function restartWhenDue(id: number, minutesAgo: number): Promise<void> {
  // The service has to be down while the row is changed, and the database closed before it starts
  // again, so that the two don't work on the file together. The service then finds a next run in
  // the past.
  await service.kill();
  const database = new DatabaseSync(join(service.folder, 'service.db'));
  const due = new Date(Date.now() - minutesAgo * MINUTE).toISOString();
  database.prepare('update scheduled_jobs set next_run_at = ? where id = ?').run(due, id);
  database.close();
  await service.restart();
}

test('a job runs at its time, leaves its answer in a conversation and reports itself', async () => {
  // Taken before the job is added, so that its run falls after this moment and shows up in the
  // inbox below.
  const { now } = await inbox();
  const { id } = await add({ cron: undefined, run_at: soon() });
  const run = await untilOver(id);
  expect(run).toMatchObject({
    status: 'completed',
    trigger: 'schedule',
    job_title: 'Rent',
    attempt: 1,
    error: null,
  });

  // The answer is the only message. The prompt comes with it as part of the job, and not as a
  // question of the user.
  const conversation = (await client.get(`/core/conversations/${run.conversation_id}`)).body;
  expect(conversation).toMatchObject({
    title: 'Rent',
    messages: [
      {
        role: 'assistant',
        scheduled_run: true,
        scheduled_job: { title: 'Rent', prompt: (await read(id)).prompt },
        content: expect.stringContaining('80만 원'),
      },
    ],
  });

  // The unseen count covers the whole account, so a run left unseen by an earlier test would raise
  // it above 1.
  const { runs, unseen_count } = await inbox(`?since=${now}&limit=20`);
  expect([runs, unseen_count]).toEqual([[run], 1]);
  expect(await read(id)).toMatchObject({
    status: 'completed',
    next_run_at: null,
    unseen_runs: 1,
    latest_run: run,
  });
  await client.post(`${jobsPath}/runs/seen`, { run_ids: [run.id] });
  expect((await inbox()).unseen_count).toBe(0);
  expect(await read(id)).toMatchObject({ unseen_runs: 0, latest_run: { seen_at: expect.any(String) } });
  expect((await inbox(`?since=${new Date(Date.now() + MINUTE).toISOString()}`)).runs).toEqual([]);
});

test('what came due while the service was away is made up for, or reported as missed', async () => {
  const { id } = await add();
  // Two minutes late is still made up for, whereas the three days below, 4,320 minutes, are too
  // many.
  await restartWhenDue(id, 2);
  expect(await untilOver(id)).toMatchObject({ status: 'completed', trigger: 'schedule' });
  const planned = (await read(id)).next_run_at ?? '';
  expect(Date.parse(planned)).toBeGreaterThan(Date.now());

  await restartWhenDue(id, 3 * 24 * 60);
  expect(await untilOver(id)).toMatchObject({ status: 'missed', conversation_id: null, started_at: null });
  // The next turn is the same as before, and none of the days in between is planned. The two
  // unseen runs are the one made up for and the missed one.
  expect(await read(id)).toMatchObject({ status: 'active', next_run_at: planned, unseen_runs: 2 });
  expect(await runsOf(id)).toHaveLength(2);
});

test('a run begins again after a kill', async () => {
  const { id } = await add();
  // Has to come before the run starts, which is then sure to be unfinished when the service is
  // killed.
  await meetRuns(hold);
  expect(await runNow(id)).toMatchObject({ status: 'running', trigger: 'manual' });
  await service.kill();
  await service.restart();
  const run = await untilOver(id);
  expect(run).toMatchObject({ status: 'completed', attempt: 2 });
  // The interrupted attempt must not leave a message of its own next to the answer.
  expect((await client.get(`/core/conversations/${run.conversation_id}`)).body.messages).toHaveLength(1);
});

test('failures are counted until a run succeeds', async () => {
  const { id } = await add();
  // Spoils two runs, so the third one succeeds.
  await meetRuns({ times: 2, effect: { kind: 'run', fails: true } });
  for (const consecutive_failures of [1, 2]) {
    await runNow(id);
    expect(await untilOver(id)).toMatchObject({ status: 'failed', error: expect.stringMatching(/./) });
    expect(await read(id)).toMatchObject({ consecutive_failures });
  }
  await runNow(id);
  expect(await untilOver(id)).toMatchObject({ status: 'completed' });
  // The success resets the failures but is itself unseen, which makes three with the two failed
  // runs.
  expect(await read(id)).toMatchObject({ consecutive_failures: 0, unseen_runs: 3 });
});

test('a job that was asked for in a conversation adds its answers there, once it is free', async () => {
  const { id } = (await client.post('/core/conversations', { project_id: projectId })).body;
  await askIn(client, id, '매일 아침 9시에 월세를 알려 줘');
  // Asks for English although the job was wished for in Korean, because the description is made on
  // reading. The day and the hour have been cut out of the prompt.
  const [job] = (await client.get(`${jobsPath}?language=en`)).body.jobs;
  expect(job).toMatchObject({
    prompt: '월세를 알려 줘',
    schedule_text: 'Every day at 09:00',
    created_via: 'chat',
    source_conversation_id: id,
  });

  await meetRuns(hold);
  // The expectation is attached right away and awaited later, since the question is rejected as
  // soon as its task is canceled and nothing would handle that otherwise.
  const question = expect(askIn(client, id, '보증금이 얼마야?')).rejects.toThrow('stopped');
  const task = await vi.waitFor(
    async () => {
      const { body } = await client.get(`/core/conversations/${id}/active-task`);
      return body.task.task_id;
    },
    { interval: 20, timeout: MINUTE },
  );
  // The held question occupies the conversation, so the run has to wait and gets no conversation
  // yet. Canceling the task sets it free.
  expect(await runNow(job.id)).toMatchObject({ status: 'queued', conversation_id: null });
  await client.post(`/core/tasks/${task}/cancel`);
  await question;
  expect(await untilOver(job.id)).toMatchObject({ status: 'completed', conversation_id: id });
  const { messages } = (await client.get(`/core/conversations/${id}`)).body;
  expect(messages).toHaveLength(5);
  expect(messages.at(-1)).toMatchObject({ scheduled_run: true, content: expect.stringContaining('80만 원') });
});

test('a job that is asked for while a group of documents is chosen says which it will look into', async () => {
  // A project of its own, because the choice of documents is changed here and other tests use the
  // shared one.
  const project = await createProject(client);
  await addDocuments(client, project, [{ filename: 'Lease.txt', content: 'The rent is £80.' }]);
  const schedule = async (question: string) => (await askQuestion(client, project, question)).message.content;
  const note = 'It looks into the documents that are chosen then';
  expect(await schedule('Tell me the rent every day at 8 am')).not.toContain(note);
  await client.patch(`/v2/projects/${project}/documents`, { md5_hashes: [] });
  expect(await schedule('Tell me the rent every day at 9 am')).toContain(note);
  // A reminder gets no such note, although the choice of documents is still the same.
  expect(await schedule('Remind me to pay the rent every day at 10 am')).not.toContain(note);
});

test('a time that no clock shows is refused in the conversation', async () => {
  // askedJob passes the hour on unchecked as '0 25 * * *', for which no next run can be found.
  const { message } = await askQuestion(client, projectId, '매일 25시에 월세를 알려 줘');
  expect(message.content).toContain('실행 시각이 올바르지 않');
});

test('a task that needs the browser is not scheduled from a question, and says so when it runs', async () => {
  const { message } = await askQuestion(
    client,
    projectId,
    'Every day at 9, open lab.example.com and tell me what is new',
  );
  expect(message.content).toContain('did not schedule');
  expect((await client.get(jobsPath)).body.jobs).toEqual([]);

  // The same task is accepted through the API, so the run itself has to tell the user.
  const { id } = await add({ prompt: 'Open lab.example.com and tell me what is new' });
  await runNow(id);
  const run = await untilOver(id);
  const { messages } = (await client.get(`/core/conversations/${run.conversation_id}`)).body;
  expect(messages.at(-1).content).toContain('can’t use the browser');
});

test('a turn that comes while the last one still runs is skipped', async () => {
  const { id } = await add();
  await meetRuns(hold);
  await runNow(id);
  // Makes the job due at once, as a moment that has just passed is still accepted. The manual run
  // is held and unfinished, which is why this turn is skipped.
  await client.patch(`${jobsPath}/${id}`, { run_at: new Date().toISOString() });
  // The newest run is the skipped one; the held one lies behind it.
  expect(await untilOver(id)).toMatchObject({ status: 'skipped', conversation_id: null });
});

test('a job is edited, paused and resumed', async () => {
  const { id, next_run_at } = await add();
  await client.patch(`${jobsPath}/${id}`, { title: 'Deposit' });
  expect((await client.post(`${jobsPath}/${id}/pause`)).body).toMatchObject({
    status: 'paused',
    next_run_at: null,
  });
  const { body } = await client.post(`${jobsPath}/${id}/resume`);
  // Resuming works out the next run anew. It equals the first one because the daily turn was at
  // least 11 hours away when the tests began.
  expect(body).toMatchObject({ title: 'Deposit', prompt: '월세가 얼마야?', status: 'active', next_run_at });
});

test('a wish without an hour is asked for it, and a reminder says what it is about', async () => {
  const { id } = (await client.post('/core/conversations', { project_id: projectId })).body;
  // The sentence is an order with a day but no hour, for which askedJob returns 'needsTime'.
  const { message } = await askIn(client, id, 'Every day, tell me the rent');
  expect(message).toMatchObject({ content: 'At what time?', ask_user: { accepts_text: true } });
  // Answers with the first option offered, which stands for nine o'clock.
  expect((await askIn(client, id, message.ask_user?.options[0] ?? '')).message.content).toContain(
    'Every day at 09:00',
  );

  // An hour away, so the test starts it by hand instead of waiting.
  await askIn(client, id, 'Remind me in one hour to water the plants');
  const jobs: ScheduledJob[] = (await client.get(jobsPath)).body.jobs;
  const reminder = jobs.find(({ prompt }) => prompt.includes('water'));
  await client.post(`${jobsPath}/${reminder?.id}/run`);
  await untilOver(reminder?.id ?? 0);
  const { messages } = (await client.get(`/core/conversations/${id}`)).body;
  expect(messages.at(-1)).toMatchObject({
    scheduled_run: true,
    content: expect.stringContaining('water the plants'),
  });
});

// A blank title and an unknown project are refused for reasons that aren't particular to scheduled
// jobs, so those answers have no code.
test.each([
  [{ cron: 'often' }, 422, 'SCHEDULE_INVALID'],
  [{ timezone: 'Asia/Nowhere' }, 422, 'SCHEDULE_INVALID'],
  [{ cron: undefined, run_at: '2020-01-01T00:00:00.000Z' }, 422, 'SCHEDULE_INVALID'],
  [{ title: ' ' }, 422, undefined],
  [{ project_id: 999_999 }, 404, undefined],
])('a job with %j is refused', async (more, status, error) => {
  const answer = await client.post(jobsPath, newJob(more));
  expect(answer).toMatchObject({ status, body: { detail: expect.any(String) } });
  expect(answer.body.error).toBe(error);
});

test('an account has ten jobs at most, and no part in those of others', async () => {
  // Fills the limit exactly, as no job is left from before.
  const [job] = await Promise.all(Array.from({ length: 10 }, () => add()));
  expect(await client.post(jobsPath, newJob())).toMatchObject({
    status: 409,
    body: { error: 'SCHEDULED_JOBS_LIMIT', data: { limit: 10 } },
  });
  const stranger = new TestClient(service);
  const account = { receiver_email: 'stranger@torvan.example', password: 'long enough', language: 'en' };
  await stranger.post('/auth/email/send', account);
  await stranger.post('/auth/login', { email: account.receiver_email, password: account.password });
  expect((await stranger.get(jobsPath)).body).toEqual({ jobs: [] });
  // The stranger gets the answer for a job that doesn't exist, although this one does.
  expect(await stranger.post(`${jobsPath}/${job?.id}/run`)).toMatchObject({
    status: 404,
    body: { error: 'SCHEDULED_JOB_NOT_FOUND' },
  });
});
