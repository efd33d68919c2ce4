/*
 * Checks how sumUpProcessing sorts files into counts and failure lists, and how formatPercent
 * writes the share that is done. The single-file cases describe a file by its hash, job stage,
 * failure and document status, and sumUp turns that into the sets and maps of a whole folder. The
 * tables pin down which of these wins when they disagree.
 */
import { expect, test } from 'vitest';
import type { FileFailure, JobStage } from '#shared/ipc/namespaces/doc-sync.ts';
import type { DocumentStatus } from '#shared/service-api/documents.ts';
import { type ProcessingStats, sumUpProcessing } from './processing-figures.ts';
import { formatPercent } from './status/format-percent.ts';

interface FileCase {
  /** Why the scan could not take it. */
  obstacle?: string;
  isSyncable?: boolean;
  failure?: string;
  stage?: JobStage;
  isHashed?: boolean;
  status?: DocumentStatus;
}

/**
 * Builds a folder with the one path 'a', whose hash 'h' is also the key of its document. Unless
 * told otherwise the file is syncable and hashed, with no job and no document.
 */
function sumUp({ obstacle, isSyncable = true, failure, stage, isHashed = true, status }: FileCase) {
  // An undefined value gives an empty map, not an entry that holds undefined.
  const only = <Value>(value: Value | undefined) => new Map(value === undefined ? [] : [['a', value]]);
  return sumUpProcessing({
    syncablePaths: new Set(isSyncable ? ['a'] : []),
    invalidFiles: obstacle ? [{ filePath: 'a', errorKey: obstacle, errorParams: {} }] : [],
    failures: only<FileFailure>(failure ? { errorKey: failure } : undefined),
    progress: only(stage),
    hashes: only(isHashed ? 'h' : undefined),
    documents: new Map(status ? [['h', { documentId: 1, md5Hash: 'h', status }]] : []),
  });
}

// A COMPLETED document does not count while its job is pending, as that is not one of the lookup
// stages. With neither job nor document, a hash is enough for serverProcessing.
test.each<[FileCase, keyof ProcessingStats]>([
  [{ isHashed: false }, 'fileProcessingWaiting'],
  [{ stage: 'pending', status: 'COMPLETED' }, 'fileProcessingWaiting'],
  [{ stage: 'hashing' }, 'fileReading'],
  [{ stage: 'upload_queued', status: 'PENDING' }, 'uploadWaiting'],
  [{ stage: 'retrying' }, 'uploadWaiting'],
  [{ stage: 'requesting_ticket' }, 'uploading'],
  [{}, 'serverProcessing'],
  [{ status: 'PENDING' }, 'serverProcessing'],
])('%j is on its way: %s', async (file, count) => {
  const { stats } = await sumUp(file);
  expect(stats).toMatchObject({ [count]: 1, total: 1, completed: 0, remaining: 1, isProcessing: true });
});

// The document status is looked at before the obstacle, and upload_queued is a lookup stage, so
// both files count as completed.
test.each<[string, FileCase]>([
  ['is out of reach', { obstacle: 'FolderPermissionDenied' }],
  ['is looked up once more', { stage: 'upload_queued' }],
])('a document that was read stays done while its file %s', async (_case, file) => {
  const { stats } = await sumUp({ ...file, status: 'COMPLETED' });
  expect(stats).toMatchObject({ total: 1, completed: 1, failed: 0, invalid: 0, isProcessing: false });
});

// A failed job wins even over a COMPLETED document. A FAILED document without a remark gets the
// key serverFailed. Both permission obstacles end in fileReadFailed, but by different ways: the
// syncable path in the main loop, the other already in the pass over invalidFiles.
test.each<[FileCase, string, string]>([
  [{ failure: 'HashFatal', isHashed: false }, 'fileReadFailed', 'HashFatal'],
  [{ failure: 'TicketRejected', status: 'COMPLETED' }, 'fileUploadFailed', 'TicketRejected'],
  [{ status: 'FAILED' }, 'serverFailed', 'serverFailed'],
  [{ obstacle: 'FolderPermissionDenied', isHashed: false }, 'fileReadFailed', 'FolderPermissionDenied'],
  [{ obstacle: 'PermissionDenied', isSyncable: false }, 'fileReadFailed', 'PermissionDenied'],
])('%j got stuck: %s', async (file, category, errorKey) => {
  const { stats, filesByCategory } = await sumUp(file);
  expect(stats).toMatchObject({ total: 1, failed: 1, invalid: 0, isProcessing: false });
  expect(filesByCategory).toMatchObject({ [category]: [{ path: 'a', reason: { errorKey } }] });
});

test('files that the service has read already are told from new ones before they are hashed', async () => {
  const names = ['a', 'b', 'c', 'd'];
  // Path and hash are the same string here, and the ids are the positions 0 to 3.
  const documents = names.map(
    (md5Hash, documentId) => ({ documentId, md5Hash, status: 'COMPLETED' }) as const,
  );
  const open = (readNames: string[], hashedNames: string[]) =>
    sumUpProcessing({
      syncablePaths: new Set(names),
      invalidFiles: [],
      failures: new Map(),
      progress: new Map(
        names.map((name) => [name, hashedNames.includes(name) ? 'upload_queued' : 'pending']),
      ),
      hashes: new Map(hashedNames.map((name) => [name, name])),
      documents: new Map(
        documents.filter(({ md5Hash }) => readNames.includes(md5Hash)).map((each) => [each.md5Hash, each]),
      ),
    });
  // The document of 'a' has its file, which leaves 3 spare documents for 3 unhashed files; 3 >= 3
  // / 2, so they probably belong together.
  expect(await open(names, ['a'])).toMatchObject({ isRecognising: true });
  expect(await open(names, names)).toMatchObject({ isRecognising: false, stats: { completed: 4 } });
  // The only document belongs to 'a', so none is spare for the 3 unhashed files, and they count as
  // new.
  expect(await open(['a'], ['a'])).toMatchObject({
    isRecognising: false,
    stats: { completed: 1, fileProcessingWaiting: 3 },
  });
});

test('a file that suits no question is not one of those that count', async () => {
  const { stats } = await sumUp({ obstacle: 'EmptyFile', isSyncable: false });
  expect(stats).toMatchObject({ total: 0, failed: 0, invalid: 1 });
});

// 299 of 300 is 99.67 percent and must not read as 100% before the last file is done; a total of 0
// must still give a number.
test.each([
  [0, 0, '0%'],
  [1, 300, '0.3%'],
  [299, 300, '99%'],
  [300, 300, '100%'],
])('%i of %i are %s', (completed, total, text) => {
  expect(formatPercent(completed, total)).toBe(text);
});
