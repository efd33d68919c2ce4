import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ToolCallReport } from '#shared/service-api/runs.ts';
import { actTexts } from './texts.ts';
import { ToolCalls } from './tool-calls.ts';
import { Tools } from './tools.ts';

const MINUTE = 60_000;
const done: ToolCallReport = { result: { ok: true } };

let toolCalls: ToolCalls;
let tools: Tools;
beforeEach(() => {
  vi.useFakeTimers();
  toolCalls = new ToolCalls();
  const { signal } = new AbortController();
  const run = { taskId: 'task', conversationId: 1, texts: actTexts.en, lookAgainMs: 0, signal };
  tools = new Tools({ ...run, toolCalls, responses: { keep() {} } as never, index: undefined as never });
});
afterEach(() => void vi.useRealTimers());

/** Calls a tool whose client sends these reports, each after some minutes. */
async function call(...reports: [minutes: number, report?: ToolCallReport][]) {
  const steps = tools.call('browser_click', {});
  for (;;) {
    const { done: isOver, value } = await steps.next();
    if (isOver) return value;
    if (value.type !== 'tool_call') continue;
    for (const [minutes, report] of reports) {
      vi.advanceTimersByTime(minutes * MINUTE);
      if (report) toolCalls.report('task', value.call_id, report);
    }
  }
}

test('a call fails if its client falls silent, but the user may take longer', async () => {
  const silence = { ok: false, error: { code: 'no_answer' } };
  expect(await call([1])).toMatchObject(silence);
  expect(await call([0, { status: 'running' }], [4, done])).toEqual({ ok: true });
  expect(await call([0, { status: 'awaiting_user' }], [29, done])).toEqual({ ok: true });
  expect(await call([0, { status: 'awaiting_user' }], [30])).toMatchObject(silence);
});

test('a command ends after ten minutes of work, without the time in which the user decides', async () => {
  await call([0, { status: 'awaiting_user' }], [29, { status: 'running' }], [4, done]);
  await call([0, { status: 'running' }], [4, done]);
  await call([0, { status: 'running' }], [4, done]);
  await expect(call([0, done])).rejects.toThrow('taking too long');
});

test('a command ends that goes in circles', async () => {
  for (let i = 0; i < 80; i++) await call([0, done]);
  await expect(call([0, done])).rejects.toThrow('taking too long');
});

test('a call takes no report for another task, and ends with its run', async () => {
  const run = new AbortController();
  const { id, result } = toolCalls.begin('task', run.signal);
  expect(() => toolCalls.report('other', id, done)).toThrow('No such call');
  run.abort(new Error('stopped'));
  await expect(result).rejects.toThrow('stopped');
});
