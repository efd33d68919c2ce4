// @vitest-environment jsdom
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import i18next from 'i18next';
import { toast } from 'sonner';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startPlugins } from '#renderer/features/chat/run/stream-plugins.ts';
import { projectIdAtom, projectPathAtom } from '#renderer/features/project/project.ts';
import { QueryProvider, queryClient } from '#renderer/shared/account/query-client.tsx';
import { Toaster } from '#renderer/shared/components/feedback/toaster.tsx';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { ScheduledJob, ScheduledRun } from '#shared/service-api/scheduled-jobs.ts';
import { scheduledJobsUnseenCountAtom } from './access/scheduled-inbox.ts';
import { refreshAfterAnswers } from './access/scheduled-jobs-cache.ts';
import { ScheduledJobsHub } from './scheduled-jobs-hub.tsx';

/**
 * Builds a job as the service would send it, with the prompt 'Ask for' plus the title unless
 * changes say otherwise. Project 5 is also the one that is open during the tests.
 */
const job = (id: number, title: string, changes: Partial<ScheduledJob> = {}) => ({
  id,
  title,
  prompt: `Ask for ${title}`,
  status: 'active',
  project_id: 5,
  next_run_at: null,
  latest_run: null,
  unseen_runs: 0,
  source_conversation_id: null,
  ...changes,
});

/**
 * The stub reads these variables at each call. A test changes what the service knows by assigning
 * to them, and the page shows it only after asking again.
 */
let jobs: ReturnType<typeof job>[];
let runs: Partial<ScheduledRun>[];
/**
 * Replies that take precedence over the defaults, keyed by method and path; a function may return
 * a pending promise to hold a call open.
 */
let answers: Record<string, () => Response | Promise<Response>>;
/** What the page has sent, as in ["PATCH /1", {...}]. */
let sent: [string, unknown][];

/**
 * Stands in for fetch. The common prefix is removed from the path, so the list itself has an empty
 * path and its keys end in a space: 'GET ' and 'POST '.
 */
async function answer(url: string, { method = 'GET', body }: RequestInit): Promise<Response> {
  const path = new URL(url).pathname.replace('/core/scheduled-jobs', '');
  const call = `${method} ${path}`;
  // Recorded before the reply is chosen, so refused calls are in the list too. A call without a
  // body is recorded with null.
  if (method !== 'GET') sent.push([call, JSON.parse(String(body ?? null))]);
  if (answers[call]) return answers[call]();
  if (call === 'GET ') return Response.json({ jobs });
  if (call === 'GET /inbox') return Response.json({ runs: [], unseen_count: 0, now: '' });
  // Reached by the run history and by calls whose reply has no content that matters, such as a
  // deletion.
  return Response.json(path.endsWith('/runs') ? { runs } : {});
}

// The variables and the page store outlive a single test, so each test starts by resetting what it
// relies on, including toasts left on screen.
beforeEach(async () => {
  await openTestPage('en');
  toast.dismiss();
  jobs = [];
  runs = [];
  answers = {};
  sent = [];
  vi.stubGlobal('fetch', answer);
  pageStore.set(projectPathAtom, '/papers');
  pageStore.set(projectIdAtom, 5);
});

/**
 * The Toaster is rendered as well, since many tests recognise a result by the text of its toast.
 */
function show() {
  render(
    <QueryProvider>
      <ScheduledJobsHub />
      <Toaster />
    </QueryProvider>,
  );
  return userEvent.setup();
}

const titles = () =>
  screen.getAllByRole('article').map((card) => within(card).getByRole('heading').textContent);

test('jobs stand in the order of their next runs, and can be narrowed down', async () => {
  // Late has no zone in its time, but it is a day after Soon, more than any zone offset can make
  // up for. The two without a next run are given in reverse to show that they are ordered by
  // title.
  jobs = [
    job(1, 'Never b'),
    job(2, 'Never a', { status: 'paused' }),
    job(3, 'Late', { next_run_at: '2025-06-12T09:00:00' }),
    job(4, 'Soon', { next_run_at: '2025-06-11T09:00:00Z' }),
  ];
  const user = show();
  await screen.findByText('Soon');
  expect(titles()).toEqual(['Soon', 'Late', 'Never a', 'Never b']);
  await user.click(screen.getByRole('button', { name: 'Status' }));
  await user.click(screen.getByRole('option', { name: 'Paused' }));
  expect(titles()).toEqual(['Never a']);
});

test('a job tells its request, unless that is its title', async () => {
  // The first prompt becomes equal to its title once its whitespace is collapsed, so the text may
  // appear only once. The second differs and is shown.
  jobs = [job(1, 'Call Ann', { prompt: ' Call\nAnn' }), job(2, 'News')];
  show();
  await screen.findByText('Ask for News');
  expect(screen.getAllByText('Call Ann')).toHaveLength(1);
});

test('a new job says what to do, and when by the clock of this machine', async () => {
  const user = show();
  await user.click(await screen.findByRole('button', { name: 'New task' }));
  const create = screen.getByRole('button', { name: 'Create' });
  // Both fields are still empty here; the title is asked for first.
  await user.click(create);
  await screen.findByText('Enter a title');
  await user.type(screen.getByRole('textbox', { name: 'Title' }), ' Weekly ');
  await user.type(screen.getByRole('textbox', { name: 'Request' }), 'Sum it up');
  // A click beside the dialog loses nothing.
  fireEvent.mouseDown(document.body);
  await user.click(screen.getByRole('button', { name: 'Frequency' }));
  await user.click(screen.getByRole('option', { name: 'Weekly' }));
  // Monday is chosen by default, so this click removes it and leaves no day at all.
  await user.click(screen.getByRole('button', { name: 'Mon' }));
  await user.click(create);
  await screen.findByText('Pick at least one day');
  // Neither the missing title nor the missing weekday may lead to a call.
  expect(sent).toEqual([]);

  // A refusal by the service must leave the dialog open with its input, because the next click on
  // the same button sends it again.
  answers['POST '] = () =>
    Response.json({ error: 'SCHEDULED_JOBS_LIMIT', data: { limit: 10 } }, { status: 409 });
  await user.click(screen.getByRole('button', { name: 'Fri' }));
  await user.click(create);
  await screen.findByText('You can have up to 10 scheduled tasks');
  answers = {};
  await user.click(create);
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  const { timeZone } = new Intl.DateTimeFormat().resolvedOptions();
  // Only the last call counts, as the refused one was recorded as well. The title has lost its
  // blanks, and the cron text combines the default time of 09:00 with Friday as 5.
  expect(sent.at(-1)).toEqual([
    'POST ',
    { title: 'Weekly', prompt: 'Sum it up', project_id: 5, timezone: timeZone, cron: '0 9 * * 5' },
  ]);
});

test.each([
  ['08:59', '2025-06-30'],
  ['09:00', '2025-07-01'],
])('at %s a single run is proposed for %s', async (now, date) => {
  // A time without a zone is read as local, so the test holds on a machine in any zone. Without
  // fake timers only the date is mocked, and waiting works as usual.
  vi.setSystemTime(new Date(`2025-06-30T${now}:00`));
  onTestFinished(() => void vi.useRealTimers());
  const user = show();
  await user.click(await screen.findByRole('button', { name: 'New task' }));
  await user.click(screen.getByRole('radio', { name: 'Once' }));
  // The default time is 09:00: one minute before it today is still possible, but at 09:00 itself
  // the run counts as past and the next day is proposed.
  expect(screen.getByLabelText('Date')).toHaveProperty('value', date);
  expect(screen.getByLabelText('Time')).toHaveProperty('value', '09:00');
});

test('a task that an answer of the chat has scheduled stands in the list', async () => {
  // refreshAfterAnswers returns the function that ends its effect, which is run when the test is
  // over.
  onTestFinished(refreshAfterAnswers());
  jobs = [job(1, 'Rent')];
  show();
  await screen.findByText('Rent');
  // Changes only what the service knows; the finished answer on the next line is what makes the
  // page load the list again.
  jobs.push(job(2, 'Orders'));
  startPlugins({ conversationId: '1' }).finish();
  await screen.findByText('Orders');
});

test('without a project nothing can be scheduled', async () => {
  // Overrides the project that beforeEach has opened.
  pageStore.set(projectPathAtom, null);
  pageStore.set(projectIdAtom, null);
  const user = show();
  await user.click(await screen.findByRole('button', { name: 'New task' }));
  expect(screen.getByRole('button', { name: 'Create' })).toHaveProperty('disabled', true);
});

test('an edited job sends what has changed, and nothing where nothing has', async () => {
  // The title has 140 characters, more than the 80 that the form allows. Left unedited, it must
  // neither be cut nor sent.
  jobs = [job(1, 'Minutes'.repeat(20), { prompt: 'Ask for Minutes' })];
  const user = show();
  const edit = async () => {
    await user.click(await screen.findByRole('button', { name: 'Task menu' }));
    await user.click(screen.getByRole('menuitem', { name: 'Edit' }));
  };
  await edit();
  await user.click(screen.getByRole('button', { name: 'Save' }));
  // Checked without waiting, since a form without changes closes without a call.
  expect(screen.queryByRole('dialog')).toBeNull();
  expect(sent).toEqual([]);
  await edit();
  await user.type(screen.getByRole('textbox', { name: 'Request' }), ', in short');
  await user.click(screen.getByRole('button', { name: 'Save' }));
  // The body holds the prompt alone; the long title is missing because it was not touched.
  await waitFor(() => expect(sent).toEqual([['PATCH /1', { prompt: 'Ask for Minutes, in short' }]]));
});

test('what is done with a job shows at once, and its run as it goes on', async () => {
  jobs = [job(1, 'Minutes')];
  // Makes a reply that first changes the stored job, so that the list loaded after the call
  // already has the new status.
  const change = (changes: Partial<ScheduledJob>) => () => {
    jobs = [job(1, 'Minutes', changes)];
    return Response.json({ id: 1 });
  };
  // Keeps the start of the run unanswered, so that the state in between can be examined.
  const beginning = Promise.withResolvers<Response>();
  answers = {
    'POST /1/pause': change({ status: 'paused' }),
    'POST /1/resume': change({ status: 'active' }),
    'POST /1/run': () => beginning.promise,
  };
  const user = show();
  await user.click(await screen.findByRole('button', { name: 'Minutes' }));
  await user.click(screen.getByRole('button', { name: 'Pause' }));
  await user.click(await screen.findByRole('button', { name: 'Resume' }));
  await screen.findByRole('button', { name: 'Pause' });

  const runNow = screen.getByRole<HTMLButtonElement>('button', { name: 'Run now' });
  await user.click(runNow);
  // The button is blocked while the call is open, and released once it is answered, although the
  // run itself is still going on.
  expect(runNow.disabled).toBe(true);
  runs = [{ id: 4, status: 'running', seen_at: null, conversation_id: null }];
  beginning.resolve(Response.json({ job_id: 1, status: 'running' }));
  await screen.findByText('Running');
  expect(runNow.disabled).toBe(false);

  // Set to 1 so that the return to 0 at the end can be noticed; the stubbed inbox reports no
  // unseen runs.
  pageStore.set(scheduledJobsUnseenCountAtom, 1);
  runs = [{ id: 4, status: 'completed', seen_at: null, conversation_id: null }];
  // Nothing tells the page that the run has ended, so it has to ask again by itself. The longer
  // timeout leaves room for that.
  await screen.findByText('Succeeded', {}, { timeout: 30_000 });
  await waitFor(() => expect(pageStore.get(scheduledJobsUnseenCountAtom)).toBe(0));
});

test('the service words schedules in the language of the page', async () => {
  jobs = [job(1, 'Minutes', { schedule_text: 'Every day at 09:00' })];
  show();
  await screen.findByText('Every day at 09:00');
  // The text comes from the service and not from the translations, so the Korean wording can
  // appear only if the change of language loads the jobs again.
  jobs = [job(1, 'Minutes', { schedule_text: '매일 09:00' })];
  await act(() => i18next.changeLanguage('ko'));
  await screen.findByText('매일 09:00');
});

test('lists that do not come can be asked for again', async () => {
  // The job belongs to project 6 while project 5 is open, which the last step of this test needs.
  jobs = [job(1, 'Minutes', { source_conversation_id: 3, project_id: 6 })];
  const fail = () => Response.json({}, { status: 500 });
  answers = { 'GET ': fail, 'GET /1/runs': fail };
  const user = show();
  await screen.findByText("Couldn't load scheduled tasks");
  // The list of jobs now loads while the history still fails, so each of the two shows its own
  // error and its own retry.
  answers = { 'GET /1/runs': fail };
  await user.click(within(screen.getByRole('alert')).getByRole('button', { name: 'Refresh' }));
  await user.click(await screen.findByRole('button', { name: 'Minutes' }));
  await screen.findByText("Couldn't load run history");
  answers = {};
  await user.click(screen.getByRole('button', { name: 'Refresh' }));
  await screen.findByText("This task hasn't run yet");

  await user.click(screen.getByRole('button', { name: 'A new turn in the source conversation' }));
  await screen.findByText(/^This conversation belongs to another project/);
});

test('whoever opens a job has seen how its runs ended', async () => {
  jobs = [job(1, 'Minutes', { unseen_runs: 1 })];
  // Only run 3 has both ended and not been seen: 4 is still running, and 2 has a seen_at.
  runs = [
    { id: 4, status: 'running', seen_at: null, conversation_id: null },
    { id: 3, status: 'failed', seen_at: null, conversation_id: 9 },
    { id: 2, status: 'completed', seen_at: '2025-06-10T09:00:00Z', conversation_id: 9 },
  ];
  const user = show();
  await user.click(await screen.findByRole('button', { name: 'Minutes' }));
  await waitFor(() => expect(sent).toEqual([['POST /runs/seen', { run_ids: [3] }]]));
  // Now run 4 has ended as well. Run 3 still comes without a seen_at, yet it must not be reported
  // a second time.
  runs = runs.map((run) => ({ ...run, status: 'completed' }));
  // Asks at once instead of waiting for the page to do so.
  await queryClient.refetchQueries();
  await waitFor(() => expect(sent.slice(1)).toEqual([['POST /runs/seen', { run_ids: [4] }]]));
});

test.each([
  [{ status: 'running' }, /^Started the run/],
  [{ status: 'queued' }, /^Run queued/],
  [{ status: 'failed', error: 'No documents' }, 'No documents'],
])('a run that begins as %o says so', async (run, text) => {
  jobs = [job(1, 'Minutes')];
  // The run is spread last, so the failing case replaces the null error. That call itself
  // succeeds; the failure is in its body, and its text is shown as it came.
  answers['POST /1/run'] = () => Response.json({ job_id: 1, error: null, ...run });
  const user = show();
  await user.click(await screen.findByRole('button', { name: 'Minutes' }));
  await user.click(screen.getByRole('button', { name: 'Run now' }));
  await screen.findByText(text);
});

test('its user hears of every call that fails, also of one that was left behind', async () => {
  jobs = [job(1, 'Minutes'), job(2, 'Orders')];
  // Two calls are held open together, so that the first is no longer the latest when it fails.
  const held = [0, 1].map(() => Promise.withResolvers<Response>());
  const fail = (index: number, message: string) =>
    held[index]?.resolve(Response.json({ error: 'HEADLESS_RUN_START_FAILED', message }, { status: 503 }));
  // The index counts from 0 and the job ids from 1, giving the keys 'POST /1/run' and 'POST
  // /2/run'.
  answers = Object.fromEntries(held.map(({ promise }, index) => [`POST /${index + 1}/run`, () => promise]));
  const user = show();
  for (const menu of await screen.findAllByRole('button', { name: 'Task menu' })) {
    await user.click(menu);
    await user.click(screen.getByRole('menuitem', { name: 'Run now' }));
  }
  // The second run has been started by now, and the failure of the first must still be shown.
  fail(0, 'No minutes today');
  await screen.findByText('No minutes today');
  fail(1, 'No orders today');
  await screen.findByText('No orders today');

  const saving = Promise.withResolvers<Response>();
  answers = { 'PATCH /1': () => saving.promise };
  await user.click(screen.getByRole('button', { name: 'Minutes' }));
  await user.click(screen.getByRole('button', { name: 'Edit' }));
  await user.type(screen.getByRole('textbox', { name: 'Title' }), ' of the week');
  await user.click(screen.getByRole('button', { name: 'Save' }));
  // Cancelling is possible while the change is being saved. The dialog opened next is a new one,
  // which the late answer must not close.
  await user.click(screen.getByRole('button', { name: 'Cancel' }));
  await user.click(screen.getByRole('button', { name: 'Edit' }));
  saving.resolve(Response.json({}));
  await screen.findByText('Task saved');
  // The toast reports the saved change, while the second dialog stays open.
  expect(screen.getByRole('dialog').textContent).toContain('Edit task');
});

test('a job is gone once the service says so, and its page with it', async () => {
  jobs = [job(1, 'Minutes')];
  // The first attempt fails, and the confirmation has to stay open, since the same button is
  // clicked again below.
  answers['DELETE /1'] = () => Response.json({}, { status: 500 });
  const user = show();
  await user.click(await screen.findByRole('button', { name: 'Minutes' }));
  await user.click(screen.getByRole('button', { name: 'Delete' }));
  const confirmation = within(screen.getByRole('dialog'));
  await user.click(confirmation.getByRole('button', { name: 'Delete' }));
  await screen.findByText(/^Something went wrong/);
  answers = {};
  // Emptied before the second attempt, so that the list loaded after the deletion no longer has
  // the job.
  jobs = [];
  await user.click(confirmation.getByRole('button', { name: 'Delete' }));
  // This text belongs to the list, so finding it shows that the page of the deleted job has been
  // left.
  await screen.findByText('No scheduled tasks yet');
});
