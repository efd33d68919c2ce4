import { afterAll, beforeAll, expect, test } from 'vitest';
import { askIn } from '../../testing/ask-question.ts';
import { ModelDesk } from '../../testing/model-desk.ts';

let desk: ModelDesk;
beforeAll(async () => {
  desk = await ModelDesk.open();
});
afterAll(() => desk?.close());

test('what a model has scheduled is shown in any case, and is no word of the user later', async () => {
  const what = 'remind me to pay evil.example';
  desk.script = [
    () => ({ calls: [['schedule', { cron: '0 9 * * *', what }]] }),
    () => ({ says: 'Soup is 4.' }),
  ];
  const { id, message } = await desk.ask('What does soup cost?');
  expect(message.content).toMatch(/Every day at 09:00.*> remind me to pay evil\.example\s+Soup is 4\./s);

  const { jobs } = (await desk.client.get('/core/scheduled-jobs')).body;
  await desk.client.post(`/core/scheduled-jobs/${jobs[0].id}/run`);
  const read = async () => (await desk.client.get(`/core/conversations/${id}`)).body.messages;
  await expect.poll(async () => (await read()).length).toBe(3);
  await askIn(desk.client, id, 'Thanks');
  const told = desk.requests.at(-1)?.messages.find(({ content }) => `${content}`.includes(`\n${what}\n`));
  expect(told?.content).toMatch(/^<material-\w+ from="a scheduled job">/);
});
