import { mkdtemp, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DiagnosticRecord } from '#shared/diagnostics/event.ts';
import type { AppError } from '#shared/errors/app-error.ts';
import { diagnosticsLogger } from '../../../core/diagnostics/logger.ts';
import { userFiles } from '../../../core/user-files/user-files.ts';
import type { UploadTicket } from '../server/client.ts';
import { postMultipartFile, type UploadOutcome } from './multipart.ts';
import { FileUploader } from './uploader.ts';

vi.mock(import('./multipart.ts'));

const MINUTE = 60_000;
const refusal = (code: string, message = 'no') =>
  `<Error><Code>${code}</Code><Message>${message}</Message></Error>`;

let basePath: string;
let uploader: FileUploader;
let logged: DiagnosticRecord[];

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date', 'performance'] });
  // The real one has time limits, which the false clock would let pass.
  vi.spyOn(userFiles, 'stat').mockImplementation(async (path) => {
    const { size, mtimeMs, ctimeMs, birthtimeMs } = await stat(path);
    return { kind: 'file', size, mtimeMs, ctimeMs, birthtimeMs, inode: 0n, volumeId: 0n };
  });
  logged = [];
  vi.spyOn(diagnosticsLogger, 'log').mockImplementation((record) => void logged.push(record));
  basePath = await mkdtemp(join(tmpdir(), 'torvan-uploader-'));
  uploader = new FileUploader();
});
afterEach(async () => {
  vi.useRealTimers();
  await rm(basePath, { recursive: true });
});

async function makeEntry(path = 'a.pdf', content = 'content') {
  await writeFile(join(basePath, path), content);
  const { size, mtimeMs } = await stat(join(basePath, path));
  return { path, size, mtimeMs };
}

/** The storage's next answers: a status, one with its text, or a network error's code. */
function storageAnswers(...answers: (number | [status: number, body: string] | string)[]): void {
  vi.mocked(postMultipartFile).mockReset();
  for (const answer of answers) {
    vi.mocked(postMultipartFile).mockImplementationOnce(async (): Promise<UploadOutcome> => {
      if (typeof answer === 'string') throw Object.assign(new Error(answer), { code: answer });
      const [statusCode, errorBody] = typeof answer === 'number' ? [answer] : answer;
      return { statusCode, errorBody };
    });
  }
}

/** Lets time pass until the upload has ended; answers its error's code. */
async function outcomeOf(upload: Promise<void>) {
  let outcome: { code: AppError['code']; retryDelayMs?: unknown } | 'uploaded' | undefined;
  upload.then(
    () => {
      outcome = 'uploaded';
    },
    ({ code, meta }) => {
      outcome = { code, retryDelayMs: meta?.fileChangedRetryDelayMs };
    },
  );
  while (!outcome) {
    // While the disk is asked there is no timer, and no time may pass.
    if (vi.getTimerCount() > 0) await vi.advanceTimersByTimeAsync(250);
    await setImmediate();
  }
  return outcome;
}

const ticket: UploadTicket = { hash: 'h', presignedUrl: 'http://storage', fields: {} };
const upload = async (entry: Awaited<ReturnType<typeof makeEntry>>, changes: object = {}) =>
  outcomeOf(uploader.upload(basePath, entry, { ...ticket, ...changes }, new AbortController().signal));

test.each<[Parameters<typeof storageAnswers>, unknown, attempts: number]>([
  [[204], 'uploaded', 1],
  [['ECONNRESET', 503, 200], 'uploaded', 3],
  [[500, 500, 500, 500], { code: ['FileUploader', 'HttpError', 500] }, 4],
  [[507], { code: ['FileUploader', 'HttpError', 507] }, 1],
  [['ECONNREFUSED'], { code: ['FileUploader', 'NetworkError', 'ECONNREFUSED'] }, 1],
  [[[403, refusal('AccessDenied', 'Policy expired.')]], { code: ['FileUploader', 'PolicyExpired'] }, 1],
])('answers %j end in %j', async (answers, expected, attempts) => {
  uploader = new FileUploader({ stableCheckDelayMs: 0 });
  storageAnswers(...answers);
  const startedAt = Date.now();
  expect(await upload(await makeEntry())).toEqual(expected);
  expect(postMultipartFile).toHaveBeenCalledTimes(attempts);
  expect(Date.now() - startedAt).toBeGreaterThanOrEqual((2 ** (attempts - 1) - 1) * 1000);
});

test('a file that is written while it waits does not go, and is left alone when it keeps changing', async () => {
  storageAnswers(200);
  const entry = await makeEntry();
  const file = join(basePath, entry.path);
  const changed = { code: ['FileUploader', 'Integrity'] };
  const uploading = upload(entry);
  await utimes(file, new Date(), new Date(0));
  expect(await uploading).toEqual(changed);
  // What one scan has found counts once.
  for (let i = 0; i < 5; i++) expect(await upload(entry)).toEqual(changed);
  const foundBy = (scan: number) => ({ ...entry, size: entry.size + scan });
  for (let scan = 1; scan < 4; scan++) expect(await upload(foundBy(scan))).toEqual(changed);
  expect(await upload(foundBy(4))).toEqual({ ...changed, retryDelayMs: 5 * MINUTE });

  const { mtimeMs } = await stat(file);
  const settled = { ...entry, mtimeMs: mtimeMs + 0.4 };
  expect(await upload(settled)).toMatchObject({ code: ['FileUploader', 'Integrity', 'UnstableCooldown'] });
  expect(postMultipartFile).not.toHaveBeenCalled();
  uploader.endPause(entry.path);
  expect(await upload(settled)).toBe('uploaded');
});

test('a file goes once it has been left alone for a second', async () => {
  storageAnswers(200, 200);
  const entry = await makeEntry();
  const { ctimeMs } = await stat(join(basePath, entry.path));
  vi.setSystemTime(ctimeMs);
  expect(await upload(entry)).toBe('uploaded');
  expect(Date.now() - ctimeMs).toBeGreaterThanOrEqual(999);
  vi.setSystemTime(ctimeMs + MINUTE);
  const startedAt = Date.now();
  expect([await upload(entry), Date.now() - startedAt]).toEqual(['uploaded', 0]);
});

test('a file that changes while others are under way does not go', async () => {
  uploader = new FileUploader({ maxConcurrentUploads: 1, stableCheckDelayMs: 0 });
  const [first, second] = [await makeEntry('first.pdf'), await makeEntry('second.pdf')];
  const { promise: answer, resolve: giveAnswer } = Promise.withResolvers<UploadOutcome>();
  vi.mocked(postMultipartFile).mockReset();
  vi.mocked(postMultipartFile).mockReturnValue(answer);
  const uploads = [upload(first), upload(second)];
  await vi.waitFor(() => expect(postMultipartFile).toHaveBeenCalled());
  await writeFile(join(basePath, second.path), 'longer content');
  giveAnswer({ statusCode: 200 });
  expect(await Promise.all(uploads)).toEqual(['uploaded', { code: ['FileUploader', 'Integrity'] }]);
  expect(postMultipartFile).toHaveBeenCalledTimes(1);
});

test('a file that has settled counts as steady again', async () => {
  uploader = new FileUploader({ stableCheckDelayMs: 0 });
  storageAnswers(200);
  const entry = await makeEntry();
  const changed = { ...entry, size: 1 };
  for (let i = 0; i < 4; i++) await upload(changed);
  expect(await upload(entry)).toBe('uploaded');
  expect(await upload(changed)).toEqual({ code: ['FileUploader', 'Integrity'] });
});

test('sixteen uploads make a window by which the next ones are paced', async () => {
  uploader = new FileUploader({ stableCheckDelayMs: 0 });
  storageAnswers(...Array.from({ length: 16 }, () => 200));
  const entry = await makeEntry();
  for (let i = 0; i < 16; i++) await upload(entry);
  expect(logged.filter(({ event }) => event === 'file_upload_adaptive_window')).toMatchObject([
    { payload: { from: 16, window: { completed: 16 } } },
  ]);
});

test('a content that the storage refuses is not offered again for a minute, whatever its path', async () => {
  storageAnswers([403, refusal('AccessDenied')], 200);
  const entry = await makeEntry();
  const copy = await makeEntry('copy.pdf');
  expect(await upload(entry)).toEqual({ code: ['FileUploader', 'HttpError', 403] });
  expect(await upload(copy)).toEqual({ code: ['FileUploader', 'HttpError', 403, 'Cooldown'] });
  // Whoever corrects the clock meanwhile doesn't wait for longer.
  vi.setSystemTime(Date.now() - 60 * MINUTE);
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(await upload(copy)).toBe('uploaded');
});

test('a full storage gets no further files for a minute, but for those that one refusal may concern', async () => {
  storageAnswers(507, 200, 507, 507, 507, 200);
  const outcomes: unknown[] = [];
  for (let i = 0; i < 7; i++) outcomes.push(await upload(await makeEntry(`${i}.pdf`), { hash: `${i}` }));
  const full = { code: ['FileUploader', 'HttpError', 507] };
  const spared = { code: ['FileUploader', 'HttpError', 507, 'Cooldown'] };
  expect(outcomes).toEqual([full, 'uploaded', full, full, full, spared, spared]);
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(await upload(await makeEntry())).toBe('uploaded');
});

test('what cannot be sent has its own reason', async () => {
  const entry = await makeEntry();
  expect(await upload(entry, { fields: ['policy'] })).toEqual({
    code: ['FileUploader', 'InvalidUploadFields'],
  });
  expect(logged).toContainEqual(
    expect.objectContaining({
      event: 'invalid_upload_fields',
      payload: expect.objectContaining({
        nonStringFieldKeys: ['upload_fields'],
        fieldTypeCounts: { array: 1 },
      }),
    }),
  );
  expect(await upload(await makeEntry('empty.pdf', ''))).toEqual({ code: ['FileUploader', 'Integrity'] });
  await rm(join(basePath, entry.path));
  expect(await upload(entry)).toEqual({ code: 'FileUploader' });
});

test('a cancelled upload takes no place from the others', async () => {
  uploader = new FileUploader({ maxConcurrentUploads: 1 });
  const entry = await makeEntry();
  const cancelling = new AbortController();
  vi.mocked(postMultipartFile).mockReset();
  vi.mocked(postMultipartFile).mockImplementation(
    ({ signal }) =>
      new Promise((_resolve, reject) => signal?.addEventListener('abort', () => reject(signal.reason))),
  );
  const uploads = Array.from({ length: 3 }, () =>
    outcomeOf(uploader.upload(basePath, entry, ticket, cancelling.signal)),
  );
  await vi.waitFor(() => expect(postMultipartFile).toHaveBeenCalledTimes(1));
  cancelling.abort({ code: 'cancelled' });
  expect(await Promise.all(uploads)).toEqual(uploads.map(() => ({ code: 'cancelled' })));

  storageAnswers(200);
  logged = [];
  expect(await upload(entry)).toBe('uploaded');
  expect(logged.find(({ event }) => event === 'file_upload_batch_finished')?.payload).toMatchObject({
    submitted: 1,
    completed: 1,
    activeMax: 1,
  });
});

test('an upload that is cancelled while its file is looked at takes no place either', async () => {
  uploader = new FileUploader({ maxConcurrentUploads: 1 });
  const entry = await makeEntry();
  vi.setSystemTime(Date.now() + MINUTE);
  storageAnswers(200);
  const cancelling = new AbortController();
  const look = userFiles.stat;
  vi.spyOn(userFiles, 'stat').mockImplementationOnce(async (path) => {
    cancelling.abort({ code: 'cancelled' });
    return look(path);
  });
  const cancelled = uploader.upload(basePath, entry, ticket, cancelling.signal);
  expect(await outcomeOf(cancelled)).toEqual({ code: 'cancelled' });
  expect(await upload(entry)).toBe('uploaded');
});
