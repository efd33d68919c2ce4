import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { CodeAgentEvent } from '#shared/code/events.ts';
import { expect, test } from './fixtures.ts';
import { signIn } from './steps/sign-in.ts';

test('the coding agent works in a folder for whoever is signed in, and asks first', async ({
  application,
  service,
  folder,
}) => {
  await application.start();
  const page = await signIn(application, service.account);
  const sessionId = await page.evaluate(async (projectPath) => {
    const { code } = window.torvan;
    const events: CodeAgentEvent[] = [];
    Object.assign(window, { agentEvents: events });
    code.setListener('event', (event) => events.push(event));
    const models = await code.models();
    const model = models.ok ? (models.data[0]?.id ?? '') : '';
    const started = await code.start({ projectPath, model });
    if (!started.ok) throw new Error(started.error);
    const sent = await code.sendPrompt('make a page that greets Mina');
    return sent.ok ? sent.data : sent.error;
  }, folder);
  expect(sessionId).toMatch(/^ses_/);

  const requests = () =>
    page.evaluate(async () => {
      const pending = await window.torvan.code.pendingApprovals();
      return pending.ok ? pending.data : [];
    });
  await expect.poll(requests).toMatchObject([{ kind: 'file_write', targets: ['index.html'] }]);
  const [request] = await requests();
  await page.evaluate((id) => window.torvan.code.respondApproval(id, 'once'), request?.requestId ?? '');
  const heard = () =>
    page.evaluate(() => (window as unknown as { agentEvents: CodeAgentEvent[] }).agentEvents);
  await expect.poll(heard).toContainEqual({ type: 'turn_ended', reason: 'completed' });
  expect(await readFile(join(folder, 'index.html'), 'utf8')).toContain('Hello, Mina!');
});
