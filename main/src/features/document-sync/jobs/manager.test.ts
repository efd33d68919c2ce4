import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { JobStage } from '#shared/ipc/namespaces/doc-sync.ts';
import { BackgroundWork } from '../../../core/async/background-work.ts';
import type { FolderScanEntry } from '../scanning/contract.ts';
import type { FailedJob, HashResult, PostponedJob, UploadJobResult } from './job-result.ts';
import { DocumentSyncJobManager } from './manager.ts';

const MIB = 1024 * 1024;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const entry = (path: string, size = 1000, mtimeMs = 1): FolderScanEntry => ({ path, size, mtimeMs });

/** A manager whose jobs end as they are told, and a record of what it tells the pages. */
function startManager() {
  const outcomes: {
    hash?: HashResult | Promise<HashResult>;
    upload?: UploadJobResult | Promise<UploadJobResult>;
  } = {};
  const started: string[] = [];
  const signals = new Map<string, AbortSignal>();
  const hash = vi.fn(
    async ({ path }: { path: string }, { signal }: { forceHash?: boolean; signal: AbortSignal }) => {
      started.push(path);
      signals.set(path, signal);
      return outcomes.hash ?? ({ tag: 'Hashed', path, hash: `#${path}` } as const);
    },
  );
  const upload = vi.fn(
    async ({ path }: { path: string }) => outcomes.upload ?? ({ tag: 'Uploaded', path } as const),
  );
  const endPause = vi.fn();
  const stages = new Map<string, JobStage[]>();
  const failures: [path: string, errorKey: string][] = [];
  const cleared: string[] = [];
  const reported: string[] = [];
  const onFolderChanged = vi.fn();
  let idleCount = 0;
  const manager = new DocumentSyncJobManager({
    projectId: 1,
    job: { hash, upload, endPause },
    broadcaster: {
      reportHash: () => {},
      reportJobProgress: (path, stage) => {
        if (stage) stages.set(path, [...(stages.get(path) ?? []), stage]);
        else stages.delete(path);
      },
      reportJobFailure: (path, { errorKey }) => failures.push([path, errorKey]),
      clearJobFailure: (path) => cleared.push(path),
    },
    background: new BackgroundWork(new AbortController().signal),
    onProjectIdle: () => idleCount++,
    onFolderChanged,
    onPermanentFailure: ({ path }) => reported.push(path),
  });
  /** Scans and asks for every file. */
  const sync = async (entries: FolderScanEntry[], options?: { forceHash?: boolean }) => {
    await manager.replaceEntries(entries);
    await manager.enqueueEntries(entries, options);
    await vi.advanceTimersByTimeAsync(5);
  };
  return {
    manager,
    outcomes,
    started,
    signals,
    hash,
    upload,
    endPause,
    stages,
    failures,
    cleared,
    reported,
    onFolderChanged,
    sync,
    isIdle: () => !manager.hasLocalWork && idleCount > 0,
  };
}

const never = new Promise<HashResult>(() => {});

test('small and large files take turns, behind the one that somebody asked for', async () => {
  const { manager, outcomes, started } = startManager();
  const large = ['L1', 'L2', 'L3'].map((path) => entry(path, 200 * MIB));
  const small = ['s1', 's2', 's3'].map((path, i) => entry(path, i + 1));
  outcomes.hash = never;
  await manager.replaceEntries([...large, ...small]);
  void manager.enqueueEntries([...large, ...small]);
  void manager.forceFile('s3');
  await vi.advanceTimersByTimeAsync(5);
  expect(started).toEqual(['s3', 's1', 'L1', 's2', 'L2', 'L3']);
});

test('a thousand files are read at once, and fifty uploaded', async () => {
  const { outcomes, hash, upload, sync } = startManager();
  const files = Array.from({ length: 1100 }, (_, i) => entry(`${i}`));
  outcomes.hash = never;
  await sync(files);
  expect(hash).toHaveBeenCalledTimes(1000);

  const other = startManager();
  other.upload.mockReturnValue(new Promise(() => {}));
  await other.sync(files);
  await vi.advanceTimersByTimeAsync(5);
  expect(other.upload).toHaveBeenCalledTimes(50);
  expect(upload).not.toHaveBeenCalled();
});

test('a file on its way is not begun anew unless it has changed or must be read again', async () => {
  const { outcomes, hash, signals, sync } = startManager();
  outcomes.hash = never;
  await sync([entry('a')]);
  await sync([entry('a')]);
  expect(hash).toHaveBeenCalledTimes(1);
  const firstSignal = signals.get('a');
  await sync([entry('a')], { forceHash: true });
  expect([hash.mock.calls.length, firstSignal?.aborted]).toEqual([2, true]);
  await sync([entry('a')]);
  expect(hash).toHaveBeenCalledTimes(2);
  await sync([entry('a', 1000, 2)]);
  expect(hash).toHaveBeenCalledTimes(3);
});

test('a result that comes after the file has changed counts for nothing', async () => {
  const { outcomes, upload, sync } = startManager();
  const late = Promise.withResolvers<HashResult>();
  outcomes.hash = late.promise;
  await sync([entry('a')]);
  outcomes.hash = never;
  await sync([entry('a', 1000, 2)]);
  late.resolve({ tag: 'Hashed', path: 'a', hash: 'of the former content' });
  await vi.advanceTimersByTimeAsync(5);
  expect(upload).not.toHaveBeenCalled();
});

test('an upload of the former content leaves the file on its way', async () => {
  const { manager, outcomes, upload, stages, sync } = startManager();
  const late = Promise.withResolvers<UploadJobResult>();
  outcomes.upload = late.promise;
  await sync([entry('a')]);
  expect(upload).toHaveBeenCalledTimes(1);
  outcomes.hash = never;
  await sync([entry('a', 1000, 2)]);
  late.resolve({ tag: 'Uploaded', path: 'a' });
  await vi.advanceTimersByTimeAsync(5);
  expect([stages.get('a')?.at(-1), manager.hasLocalWork]).toEqual(['hashing', true]);
});

test('work for files that have left the scan ends', async () => {
  const { manager, outcomes, signals, stages, sync, isIdle } = startManager();
  outcomes.hash = never;
  await sync([entry('gone'), entry('unreadable')]);
  await manager.replaceEntries([{ ...entry('unreadable'), error: { code: 'PermissionDenied' } }]);
  expect([signals.get('gone')?.aborted, signals.get('unreadable')?.aborted]).toEqual([true, true]);
  expect([stages.size, isIdle()]).toEqual([0, true]);
  await expect(manager.forceFile('gone')).rejects.toMatchObject({ code: ['JobManager', 'EntryNotFound'] });
});

describe('a file that comes to nothing', () => {
  const failed = (isTransient: boolean): FailedJob => ({
    tag: 'Failed',
    path: 'a',
    errorKey: 'UploadFailed',
    isTransient,
  });
  const postponed = (reason: PostponedJob['reason'], retryDelayMs?: number): PostponedJob => ({
    tag: 'FileChanged',
    path: 'a',
    reason,
    retryDelayMs,
  });

  async function attemptsAfter(outcome: FailedJob | PostponedJob, times: readonly number[]) {
    const started = startManager();
    started.outcomes.upload = outcome;
    await started.sync([entry('a')]);
    const attempts = [started.upload.mock.calls.length];
    for (const time of times) {
      await vi.advanceTimersByTimeAsync(time);
      attempts.push(started.upload.mock.calls.length);
    }
    return { ...started, attempts };
  }

  test('counts as failed after the third failure, and is begun anew when it changes or somebody asks', async () => {
    const { manager, attempts, failures, reported, upload, sync, outcomes, isIdle } = await attemptsAfter(
      failed(false),
      [980, 30, 1960, 40, 20_000],
    );
    expect(attempts).toEqual([1, 1, 2, 2, 3, 3]);
    expect([failures, reported, isIdle()]).toEqual([[['a', 'UploadFailed']], ['a'], true]);

    await sync([entry('a')]);
    expect(upload).toHaveBeenCalledTimes(3);
    await manager.retryFailed();
    await vi.advanceTimersByTimeAsync(20_000);
    expect([upload.mock.calls.length, failures.length]).toEqual([6, 2]);
    outcomes.upload = undefined;
    await sync([entry('a', 1000, 2)]);
    expect([upload.mock.calls.length, isIdle()]).toEqual([7, true]);
  });

  test('is tried again ever more rarely while it counts as failed, which only its success changes', async () => {
    const { upload, outcomes, stages, reported, cleared, isIdle } = await attemptsAfter(
      failed(false),
      [20_000],
    );
    await vi.advanceTimersByTimeAsync(60_000);
    expect(upload.mock.calls.length).toBeGreaterThan(3);
    await vi.advanceTimersByTimeAsync(24 * 3_600_000);
    expect(upload.mock.calls.length).toBeLessThan(3 + 8 + 24);
    expect([stages.size, reported, cleared, isIdle()]).toEqual([0, ['a'], [], true]);
    outcomes.upload = undefined;
    await vi.advanceTimersByTimeAsync(3_700_000);
    expect([stages.size, cleared, isIdle()]).toEqual([0, ['a'], true]);
    const { length } = upload.mock.calls;
    await vi.advanceTimersByTimeAsync(3_700_000);
    expect(upload).toHaveBeenCalledTimes(length);
  });

  test('because its hash is wrong is read anew', async () => {
    const { hash } = await attemptsAfter({ ...failed(false), isHashWrong: true }, [1100]);
    expect(hash.mock.calls.map(([, { forceHash }]) => forceHash)).toEqual([false, true]);
  });

  test('is no failure any more once the scan has found it empty or gone', async () => {
    const { manager, cleared, failures } = await attemptsAfter(failed(false), [20_000]);
    expect([failures.length, cleared]).toEqual([1, []]);
    await manager.replaceEntries([{ ...entry('a', 0, 2), error: { code: 'EmptyFile' } }]);
    expect(cleared).toEqual(['a']);
  });

  test('waits on when its folder cannot be read any more', async () => {
    const { manager, hash, isIdle } = await attemptsAfter(failed(false), []);
    await manager.replaceEntries([{ ...entry('a'), deferred: true }]);
    await vi.advanceTimersByTimeAsync(600_000);
    expect([hash.mock.calls.length, isIdle()]).toEqual([1, true]);
  });

  test('for want of the service is tried until it is back, at least once a minute', async () => {
    const { manager, failures, outcomes, stages, upload, isIdle } = await attemptsAfter(
      failed(true),
      [3_600_000],
    );
    expect([failures, stages.get('a')?.at(-1), isIdle()]).toEqual([[], 'retrying', false]);
    // Whoever closes the folder now interrupts nothing.
    expect(manager.hasLocalWork).toBe(false);
    const { length } = upload.mock.calls;
    outcomes.upload = undefined;
    await vi.advanceTimersByTimeAsync(60_000);
    expect([upload.mock.calls.length, isIdle()]).toEqual([length + 1, true]);
  });

  test('for want of the service need not wait any longer once it is back', async () => {
    const { manager, outcomes, isIdle } = await attemptsAfter(failed(true), [3_600_000]);
    const { promise, resolve: answer } = Promise.withResolvers<UploadJobResult>();
    outcomes.upload = promise;
    await manager.retryWaiting();
    await vi.advanceTimersByTimeAsync(5);
    // Whoever closes the folder now would interrupt it.
    expect(manager.hasLocalWork).toBe(true);
    answer({ tag: 'Uploaded', path: 'a' });
    await vi.advanceTimersByTimeAsync(5);
    expect(isIdle()).toBe(true);
  });

  test.each([
    ['changed', 'FileChangedRetryExhausted', 3],
    ['exclusive', 'TicketExclusiveRetryExhausted', 0],
  ] as const)('because it is %s is put off nine times', async (reason, errorKey, looks) => {
    const { attempts, failures, onFolderChanged } = await attemptsAfter(
      postponed(reason),
      [480, 30, 1000, 200_000],
    );
    expect(attempts).toEqual([1, 1, 2, 3, 10]);
    // The last scan may be to blame: without one by the clock it is never up to date.
    expect(onFolderChanged).toHaveBeenCalledTimes(looks);
    expect(failures).toEqual([['a', errorKey]]);
  });

  test('because every scan finds it changed counts as failed, until it has come to rest', async () => {
    const { failures, cleared, outcomes, upload, sync, stages, isIdle } = await attemptsAfter(
      postponed('changed'),
      [],
    );
    for (let scan = 2; scan <= 12; scan++) await sync([entry('a', 1000, scan)]);
    expect([upload.mock.calls.length, failures[0], cleared]).toEqual([
      12,
      ['a', 'FileChangedRetryExhausted'],
      [],
    ]);
    outcomes.upload = undefined;
    await sync([entry('a', 1000, 13)]);
    expect([cleared, stages.size, isIdle()]).toEqual([['a'], 0, true]);
  });

  test('for its changes need not wait any longer once somebody asks for it', async () => {
    const { manager, endPause, upload } = await attemptsAfter(postponed('changed', 300_000), []);
    expect(endPause).not.toHaveBeenCalled();
    await manager.forceFile('a');
    await vi.advanceTimersByTimeAsync(5);
    expect([endPause.mock.calls, upload.mock.calls.length]).toEqual([[['a']], 2]);
  });

  test('is left alone for as long as the uploader says', async () => {
    expect((await attemptsAfter(postponed('changed', 300_000), [299_000, 2000])).attempts).toEqual([1, 1, 2]);
  });
});

test('closing a project ends its jobs and retries, and takes them off the pages', async () => {
  const { manager, outcomes, hash, signals, stages, sync } = startManager();
  outcomes.hash = { tag: 'Failed', path: 'a', errorKey: 'HashFatal', isTransient: false };
  await sync([entry('a')]);
  outcomes.hash = never;
  await sync([entry('a'), entry('b')]);
  manager.shutdown();
  await vi.advanceTimersByTimeAsync(60_000);
  expect([manager.hasLocalWork, stages.size, signals.get('b')?.aborted]).toEqual([false, 0, true]);
  expect(hash).toHaveBeenCalledTimes(3);
});
