import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AppError } from '#shared/errors/app-error.ts';
import type { SyncCycleRequest } from '../cycle/request.ts';
import type { SyncCycleResult } from '../cycle/run-cycle.ts';
import { type DocSyncStartConfig, DocumentSyncFlow } from './flow.ts';

const MINUTE = 60_000;
const applied: SyncCycleResult = {
  kind: 'applied',
  forceSubmitAll: false,
  changedCount: 1,
  scanDurationMs: 10,
};

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

/** A flow whose cycles end as they are told, at once unless they are to wait. */
async function startFlow(
  config: Partial<DocSyncStartConfig> = {},
  firstResult: SyncCycleResult | Error = applied,
) {
  const startedAt = Date.now();
  const cycles: (SyncCycleRequest & { after: number })[] = [];
  const next: { result: SyncCycleResult | Error | Promise<SyncCycleResult> } = { result: firstResult };
  const reportMissingFolder = vi.fn();
  const jobManager = { hasLocalWork: false, forceFile: vi.fn(), retryFailed: vi.fn(), shutdown: vi.fn() };
  const flow = new DocumentSyncFlow(
    {
      projectId: 1,
      basePath: '/folder',
      jobManager,
      reportMissingFolder,
      runCycle: async (request) => {
        cycles.push({ ...request, after: Date.now() - startedAt });
        if (next.result instanceof Error) throw next.result;
        return next.result;
      },
    },
    { pollingIntervalMs: 10_000, initialFileFilter: { include: [], exclude: [] }, ...config },
  );
  flow.start();
  await vi.advanceTimersByTimeAsync(0);
  const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms);
  const sources = () => cycles.map(({ requestSource }) => requestSource);
  return { flow, cycles, next, wait, sources, reportMissingFolder, jobManager };
}

test('every file is submitted until a cycle has worked, then only what is asked for', async () => {
  const { cycles, next, wait } = await startFlow({}, new Error('disk'));
  await wait(9000);
  next.result = applied;
  await wait(11_000);
  expect(cycles).toMatchObject([
    { requestSource: 'initial_cycle', forceSubmitAll: true },
    { requestSource: 'initial_cycle', forceSubmitAll: true },
    { requestSource: 'polling_timeout', forceSubmitAll: false },
  ]);
});

test('a request during a cycle is met right after it; several become one', async () => {
  const { flow, cycles, next, wait, jobManager } = await startFlow();
  const running = Promise.withResolvers<SyncCycleResult>();
  next.result = running.promise;
  void flow.refresh({ source: 'manual_button', mode: 'changed_only' });
  await wait(0);
  expect(flow.getBusyState()).toEqual({ isScanning: true, hasLocalJobs: false });
  void flow.refresh({ source: 'window_opened' });
  void flow.refresh({ source: 'processing_completed', mode: 'changed_only' });
  next.result = applied;
  running.resolve(applied);
  await wait(0);
  expect(cycles.slice(1)).toMatchObject([
    { requestSource: 'manual_button', refreshMode: 'changed_only', forceSubmitAll: false },
    { requestSource: 'processing_completed', refreshMode: 'submit_all', forceSubmitAll: true },
  ]);
  expect(jobManager.retryFailed).toHaveBeenCalledTimes(2);
});

test('what a failed cycle was asked for is done by the next one, without haste', async () => {
  const { flow, cycles, next, wait, jobManager } = await startFlow();
  next.result = new Error('disk');
  void flow.forceRefresh();
  expect(jobManager.retryFailed).toHaveBeenCalled();
  await wait(9000);
  expect(cycles).toHaveLength(2);
  next.result = applied;
  await wait(11_000);
  expect(cycles.slice(1)).toMatchObject([
    { forceHash: true, forceSubmitAll: true },
    { forceHash: true, forceSubmitAll: true },
    { forceHash: false, forceSubmitAll: false },
  ]);
});

test('a changed setting makes the cycle under way count for nothing', async () => {
  const { flow, cycles, wait, sources } = await startFlow({ pollingIntervalMs: 0 });
  const filter = { include: ['**/*.pdf'], exclude: [] };
  flow.updateFileFilter(filter);
  expect(cycles[0]?.shouldDiscardScanResult()).toBe(true);
  await wait(0);
  flow.updateFileFilter({ ...filter });
  await wait(MINUTE);
  expect(sources()).toEqual(['initial_cycle', 'filter_changed']);
  expect(cycles[1]).toMatchObject({ filter, forceSubmitAll: true });
  expect(cycles[1]?.shouldDiscardScanResult()).toBe(false);
});

test('as long as no group is chosen, only the user has the folder looked at', async () => {
  const waiting = { isEnabled: true, activeGroupId: null, folders: [] };
  const { flow, cycles, wait, sources } = await startFlow({ initialScopeGroupState: waiting });
  void flow.refresh({ source: 'processing_completed' });
  await wait(20 * MINUTE);
  expect(cycles).toEqual([]);
  void flow.refresh({ source: 'manual_button' });
  await wait(0);
  expect(cycles).toMatchObject([{ scopeGroup: { isEnabled: false, folders: [] } }]);
  flow.updateScopeGroupState({ isEnabled: true, activeGroupId: 3, folders: ['a'] });
  expect(cycles[0]?.shouldDiscardScanResult()).toBe(true);
  await wait(0);
  expect(cycles[1]).toMatchObject({ scopeGroup: { activeGroupId: 3 }, forceSubmitAll: true });
  expect(sources()).toEqual(['initial_cycle', 'scope_group_changed']);
});

test.each([
  [6000, [30, 30, 48, 96, 192, 300, 300]],
  [20_000, [40, 80, 160, 300, 300]],
  [4000, [10, 10, 10]],
])('an unchanged folder that takes %d ms is looked at after %j s', async (scanDurationMs, expected) => {
  const { cycles, next, wait } = await startFlow();
  next.result = { ...applied, changedCount: 0, scanDurationMs };
  await wait(10_000);
  for (const seconds of expected) await wait(seconds * 1000);
  const waits = cycles.slice(1).map(({ after }, i) => (after - (cycles[i]?.after ?? 0)) / 1000);
  expect(waits).toEqual([10, ...expected]);
});

test('a folder is left alone for an interval longer than any timer', async () => {
  const { cycles, wait } = await startFlow({ pollingIntervalMs: 99_999_999_000 });
  await wait(60 * MINUTE);
  expect(cycles).toHaveLength(1);
});

test('a folder that has gone is told once, and looked for when somebody asks', async () => {
  const { flow, cycles, next, wait, reportMissingFolder, jobManager } = await startFlow();
  next.result = new AppError({ code: ['SyncFlow', 'FolderScan', 'BasePathNotFound'] });
  await wait(60 * MINUTE);
  expect(cycles).toHaveLength(2);
  void flow.refresh();
  await wait(0);
  expect([cycles.length, reportMissingFolder.mock.calls.length]).toEqual([3, 1]);
  const found: AbortSignal = reportMissingFolder.mock.calls[0]?.[1];
  expect(found.aborted).toBe(false);
  next.result = applied;
  void flow.refresh();
  await wait(10_000);
  expect(found.aborted).toBe(true);
  expect(jobManager.retryFailed).toHaveBeenCalledTimes(1);
  next.result = new AppError({ code: ['SyncFlow', 'FolderScan', 'BasePathNotFound'] });
  await wait(10_000);
  expect([cycles.length, reportMissingFolder.mock.calls.length]).toEqual([6, 2]);
});

test('a stopped flow waits for no drive that has fallen silent', async () => {
  const { flow, cycles, next, wait, jobManager } = await startFlow();
  next.result = new Promise(() => {});
  void flow.refresh();
  await wait(0);
  await flow.stop();
  await wait(MINUTE);
  expect([cycles[1]?.signal?.aborted, cycles.length]).toEqual([true, 2]);
  expect(jobManager.shutdown).toHaveBeenCalled();
});
