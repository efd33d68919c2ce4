import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { Processes, type RunningProcess } from '#main/core/processes/processes.ts';
import { createHelperBridge } from './helper-bridge.ts';
import type { ScriptedRequest } from './testing/scripted-helper.ts';

const processes = new Processes();
afterEach(() => processes.dispose());

function startBridge() {
  const started: RunningProcess[] = [];
  const bridge = createHelperBridge('scripted', {
    async start(_path, _args, options) {
      const helper = await processes.start(
        process.execPath,
        [join(import.meta.dirname, 'testing/scripted-helper.ts')],
        options,
      );
      started.push(helper);
      return helper;
    },
  });
  const call = (cmd: string, request: ScriptedRequest = {}, timeoutMs?: number) =>
    bridge.call(cmd, request, timeoutMs);
  return { started, call, close: bridge.close };
}

test('answers reach their requests, also in pieces, in another order and among other output', async () => {
  const { call } = startBridge();
  const answers = await Promise.all([
    call('first', { answer: { text: '첫째' }, after: 3 }),
    call('second', { answer: { text: '둘째 😀' }, inPieces: true }),
    call('third', { answer: { text: '셋째' }, noise: 'not JSON\nnull\n{"id":1e9}\n\n' }),
  ]);
  expect(answers).toEqual([
    { id: 1, text: '첫째' },
    { id: 2, text: '둘째 😀' },
    { id: 3, text: '셋째' },
  ]);
});

test('errors keep their code, or get the code "failed"', async () => {
  const { call } = startBridge();
  const elevated = { code: 'elevated_app', message: 'runs as administrator' };
  await expect(call('click', { answer: { error: elevated } })).rejects.toMatchObject(elevated);
  await expect(call('click', { answer: { error: {} } })).rejects.toMatchObject({
    code: 'failed',
    message: 'helper error',
  });
});

test('a timeout kills the program and fails the requests behind it; the next one starts it again', async () => {
  const { call, started } = startBridge();
  await call('ready', { answer: {} });
  const outcomes = await Promise.allSettled([call('ax', {}, 200), call('idle', {}, 1), call('front')]);
  const exited = {
    code: 'helper_exited',
    message: '보조 실행 파일이 종료됨(앞 요청 ax이 응답 시간을 넘겨 끝냄)',
  };
  expect(outcomes.map((outcome) => outcome.status === 'rejected' && outcome.reason)).toMatchObject([
    { code: 'timeout', message: '보조 실행 파일 응답 시간 초과: ax' },
    exited,
    exited,
  ]);
  await expect(call('front', { answer: {} })).resolves.toEqual({ id: 5 });
  expect(started.map(({ hasExited }) => hasExited)).toEqual([true, false]);
});

test('the end of a program that has hung does not affect its successor', async () => {
  const { call, started } = startBridge();
  await call('ready', { answer: {} });
  await expect(call('ax', {}, 200)).rejects.toMatchObject({ code: 'timeout' });
  await call('front', { answer: {} });
  await started[0]?.exited;
  await call('front', { answer: {} });
  expect(started).toHaveLength(2);
});

test('the time that a request waits for an older one does not count', async () => {
  const { call } = startBridge();
  await call('ready', { answer: {} });
  const slow = call('ax', { answer: {}, after: 4 });
  const quick = call('idle', { after: 5 }, 300);
  await new Promise((resolve) => setTimeout(resolve, 400));
  await call('front', { answer: {} });
  await expect(slow).resolves.toEqual({ id: 2 });
  await expect(quick).rejects.toMatchObject({ code: 'timeout' });
});

test('when the program exits, its last answer arrives, other requests fail, and the next one starts it again', async () => {
  const { call, close } = startBridge();
  const waiting = call('ax');
  const last = call('press', { answer: { ok: true }, exit: true });
  await expect(last).resolves.toMatchObject({ ok: true });
  const exited = { code: 'helper_exited', message: '보조 실행 파일이 종료됨' };
  await expect(waiting).rejects.toMatchObject(exited);
  await expect(call('front', { answer: {} })).resolves.toEqual({ id: 3 });
  const closed = call('ax');
  close();
  await expect(closed).rejects.toMatchObject(exited);
});

test('a program can put back what it has switched off before it ends, unless it hangs', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'helper-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const { call, close, started } = startBridge();
  const atEnd = join(folder, 'put-back');
  await call('type', { answer: {}, atEnd });
  await close();
  expect([existsSync(atEnd), started[0]?.hasExited]).toEqual([true, true]);

  const hanging = createHelperBridge('', {
    start: (_path, _args, options) =>
      processes.start(process.execPath, ['--eval', 'setInterval(() => {}, 1e6)'], options),
  });
  const typing = hanging.call('type');
  await Promise.all([hanging.close(), expect(typing).rejects.toMatchObject({ code: 'helper_exited' })]);
});

test('a program that exits before it has read a request fails it', async () => {
  const bridge = createHelperBridge('', {
    start: (_path, _args, options) => processes.start(process.execPath, ['--eval', ''], options),
  });
  // Too long for the pipe to hold it.
  const typing = bridge.call('type', { text: 'x'.repeat(5_000_000) });
  await expect(typing).rejects.toMatchObject({ code: 'helper_exited' });
});

test('a program that can not be started fails every request', async () => {
  const bridge = createHelperBridge('/no/such/helper', processes);
  for (const cmd of ['front', 'idle']) {
    await expect(bridge.call(cmd)).rejects.toMatchObject({ code: 'helper_exited' });
  }
});
