import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { rm } from 'node:fs/promises';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { isRunning } from '#scripts/running/processes.ts';
import type { Trouble } from '#service/dev/trouble.ts';
import { startAgentTest } from '../testing/agent-test.ts';
import { serverPids } from '../testing/server-pids.ts';

const OWNER = 1;
const model = 'anthropic/claude-sonnet-5-5';
let agent: Awaited<ReturnType<typeof startAgentTest>>;
let page: ReturnType<typeof agent.createManager>;

beforeEach(async () => {
  agent = await startAgentTest();
  page = agent.createManager();
  await page.manager.start(OWNER, { projectPath: agent.folder, model });
});
afterEach(() => agent?.stop());

const meet = (effect: Trouble['effect'], times = 1) =>
  agent.client.post('/dev/trouble', { path: '/core/code/v1/messages', effect, times });

test.runIf(process.platform === 'linux')(
  'a server that is killed in a turn ends it, and the session goes on with the next prompt',
  async () => {
    const { manager, next } = page;
    const session = await manager.sendPrompt(OWNER, 'say One.\ntool shell {"command":"sleep 600"}');
    const { requestId } = await next('approval_requested');
    await manager.respondApproval(OWNER, requestId, 'once');
    await next('approval_resolved');
    for (const pid of await serverPids(agent.folder)) process.kill(pid, 'SIGKILL');
    expect(await next('turn_ended')).toMatchObject({
      reason: 'failed',
      error: expect.stringContaining('HarnessEnded'),
    });
    expect(manager.pendingApprovals(OWNER)).toEqual([]);

    const history = await manager.history(OWNER);
    expect(history.at(-2)).toMatchObject({ type: 'tool', name: 'shell', ok: false });
    expect(history.at(-2)).not.toHaveProperty('pending');
    expect(history.at(-1)).toEqual({ type: 'turn_ended', reason: 'interrupted' });
    expect(await manager.sendPrompt(OWNER, 'say Two.')).toBe(session);
    expect((await next('turn_ended')).reason).toBe('completed');
  },
);

test('a token that the gateway refuses is replaced with the next prompt', async () => {
  const { manager, next } = page;
  await agent.client.post('/auth/logout');
  await manager.sendPrompt(OWNER, 'say One.');
  expect(await next('turn_ended')).toMatchObject({ reason: 'failed', error: 'The token is not valid' });
  await expect(manager.sendPrompt(OWNER, 'say Two.')).rejects.toThrow('SignInNeeded');

  const { email, password } = agent.service.account;
  await agent.client.post('/auth/login', { email, password });
  await manager.sendPrompt(OWNER, 'say Two.');
  expect((await next('turn_ended')).reason).toBe('completed');
});

test('a request to the gateway is repeated if it is busy or the answer breaks off', async () => {
  const { manager, next } = page;
  await meet({ kind: 'status', status: 429 });
  await meet({ kind: 'cut_stream', after_events: 2 });
  await manager.sendPrompt(OWNER, 'say One.');
  expect(await next('retrying')).toMatchObject({ error: 'Trouble on request' });
  expect((await next('turn_ended')).reason).toBe('completed');
});

test('a turn can be interrupted while the gateway is unavailable', async () => {
  const { manager, next } = page;
  await meet({ kind: 'status', status: 503 }, 100);
  await manager.sendPrompt(OWNER, 'say One.');
  await next('retrying');
  await manager.interrupt(OWNER);
  expect((await next('turn_ended')).reason).toBe('interrupted');
});

test('what a turn asks and how it ends is reported even if the event stream was interrupted', async () => {
  const { manager, next } = page;
  const ask = globalThis.fetch;
  const told = vi.spyOn(console, 'error').mockReturnValue();
  const { promise: isHeardAgain, resolve: hearAgain } = Promise.withResolvers<void>();
  const cut = new AbortController();
  let streams = 0;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, init) => {
    if (!`${address}`.endsWith('/api/event')) return ask(address, init);
    if (streams++ > 0) {
      await isHeardAgain;
      return ask(address, init);
    }
    return ask(address, { ...init, signal: cut.signal });
  });
  // Another model starts a new server, whose events come through the replaced `fetch`.
  await manager.start(OWNER, { projectPath: agent.folder, model: 'anthropic/claude-haiku-4-5' });
  await manager.sendPrompt(OWNER, 'say One.');
  await next('turn_ended');
  cut.abort();
  await manager.sendPrompt(OWNER, 'tool shell {"command":"echo a"}\nsay Two.');
  const { requestId } = await next('approval_requested');
  await manager.respondApproval(OWNER, requestId, 'once');
  await expect.poll(() => manager.history(OWNER)).toContainEqual({ type: 'assistant', text: 'Two.' });
  hearAgain();
  expect((await next('turn_ended')).reason).toBe('completed');
  expect(told).toHaveBeenCalledWith('[CODE] 하네스 이벤트 수신 실패', expect.anything());
});

test.skipIf(process.platform === 'win32')(
  "the agent's commands end when the application is killed",
  async () => {
    const script = new URL('../testing/work-until-killed.ts', import.meta.url);
    const application = spawn(process.execPath, [fileURLToPath(script)], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    const [line] = await once(createInterface({ input: application.stdout }), 'line');
    const { root, pid } = JSON.parse(line);
    expect(await isRunning(pid)).toBe(true);
    application.kill('SIGKILL');
    await expect.poll(() => isRunning(pid)).toBe(false);
    await rm(root, { recursive: true, force: true, maxRetries: 10 });
  },
);

test('a prompt in a missing folder fails with an error that says so', async () => {
  await rm(agent.folder, { recursive: true });
  await expect(page.manager.sendPrompt(OWNER, 'say One.')).rejects.toThrow('The folder is missing');
});
