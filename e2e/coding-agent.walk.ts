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

  const approve = async (target: string) => {
    const waiting = () =>
      page.evaluate(async () => {
        const pending = await window.torvan.code.pendingApprovals();
        return pending.ok ? pending.data : [];
      });
    await expect.poll(waiting).toMatchObject([{ targets: [target] }]);
    const [request] = await waiting();
    await page.evaluate((id) => window.torvan.code.respondApproval(id, 'once'), request?.requestId ?? '');
  };
  await approve('index.html');
  await approve('torvan-preview index.html');
  const heard = () =>
    page.evaluate(() => (window as unknown as { agentEvents: CodeAgentEvent[] }).agentEvents);
  await expect.poll(heard).toContainEqual({ type: 'turn_ended', reason: 'completed' });
  const shown = (await heard()).find((event) => event.type === 'preview_requested');
  const response = await fetch(shown?.url ?? '');
  expect(await response.text()).toContain('Hello, Mina!');
});
