/*
 * Plays the main process for a project folder: it records the listeners of the page and sends them
 * news about files, hashes, jobs and documents. `publishSampleFolder` must come first, then the
 * page registers its listeners, and then a folder can be opened. A file is tied to its document by
 * a hash, for which the samples simply use the path.
 */
import { projectIdAtom, projectPathAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { joinPath } from '#renderer/shared/paths.ts';
import type { FileTreeEntry, ProjectDocument } from '#shared/ipc/namespaces/doc-sync.ts';
import type { IpcEvents, PageBridge } from '#shared/ipc/types.ts';

type DocSyncEvents = IpcEvents<'docSync'>;

const projectPath = '새벽고래';
/**
 * Made once, so all news carries the same `sentAt`. The project id is also the one stored for the
 * page.
 */
const meta = { traceId: 'sample', sentAt: Date.now(), projectId: 1, reason: 'changed' } as const;
/**
 * Holds one listener for each event; a second one for the same event takes the place of the first.
 */
const listeners = new Map<string, (news: never) => void>();

/** What the page of a folder asks of the main process. */
export function publishSampleFolder(): void {
  const done = async () => ({ ok: true, data: undefined }) as const;
  const docSync = {
    refresh: done,
    requestDocumentRefresh: done,
    updateScopeGroupState: done,
    forceRefreshFile: done,
    findFileProblem: async () => ({ ok: true, data: null }),
    // The function it returns removes whatever listener the event has by then.
    setListener: (event: string, listener: (news: never) => void) => {
      listeners.set(event, listener);
      return () => listeners.delete(event);
    },
  };
  const similaritySearch = { searchFileNames: async () => ({ ok: true, data: [] }) };
  Object.assign(window.torvan, { docSync, similaritySearch } as unknown as PageBridge);
  pageStore.set(projectPathAtom, projectPath);
  pageStore.set(projectIdAtom, meta.projectId);
}

/**
 * Adds the project path and `meta` to the news and hands it to the listener of the event. Without
 * a listener it does nothing.
 */
function tell<Event extends keyof DocSyncEvents>(event: Event, news: object): void {
  listeners.get(event)?.({ projectPath, meta, ...news } as never);
}

/** A folder with documents in all states. */
export function openSmallFolder(): void {
  const paths = [
    ['계약', '2024', '물류 위탁 계약서.hwpx'],
    ['계약', '비밀유지 계약서.docx'],
    ['계약', '정수기 렌탈 약관.pdf'],
    [
      '계약',
      '서울특별시 강남구 테헤란로 본사 사무실 임대차 계약서 (2025년 3월 갱신, 보증금 조정 반영 최종본).docx',
    ],
    ['Contracts', 'Distribution agreement.pdf'],
    ['Contracts', 'Launch plan.pptx'],
    ['인사', '취업규칙.pdf'],
    ['인사', '잠긴 장부.xlsx'],
    ['소비자 가격표.xlsx'],
    ['회의록.md'],
  ].map(([first = '', ...rest]) => joinPath(first, ...rest));
  const empty = joinPath('인사', '빈 파일.docx');
  // Names files by their position in `paths`, skipping the first two: index 2 is `processing`,
  // index 7 is `locked`. Moving or adding a path above them gives the states to other files.
  const [, , processing, waiting, failed, uploading, hashing, locked] = paths;
  // 8 of the 10 files have a hash. The one still being hashed and the locked one have none, and so
  // no document either.
  const hashed = paths.filter((path) => path !== hashing && path !== locked);
  const documents = hashed.map((path, i): ProjectDocument => {
    const status = path === processing ? 'PROCESSING' : path === failed ? 'FAILED' : 'COMPLETED';
    // `md5Hash` has to equal the value sent in `hashUpdate` for the same file, here the path.
    return { documentId: i, md5Hash: path, status };
  });

  // Comes first, as the later news speaks of files by the paths listed here. The empty file and
  // the forbidden folder carry their problem in the entry itself.
  tell('updateFileTree', {
    entries: [
      ...paths.map((path): FileTreeEntry => ({ path, isFolder: false })),
      { path: empty, isFolder: false, errorKey: 'EmptyFile', errorParams: {} },
      { path: '대표이사', isFolder: true, errorKey: 'FolderPermissionDenied', errorParams: {} },
    ],
    unsupportedPaths: [joinPath('인사', '근태 기록.ods'), '제품 소개.mp4'],
    reconcileBlocked: true,
    retainedHashes: {},
  });
  tell('hashUpdate', { updates: Object.fromEntries(hashed.map((path) => [path, path])) });
  tell('jobProgress', {
    updates: { [`${waiting}`]: 'upload_queued', [`${uploading}`]: 'uploading', [`${hashing}`]: 'hashing' },
    removals: [],
  });
  tell('jobFailures', { failures: { [`${locked}`]: { errorKey: 'HashFatal' } } });
  tell('documentUpdate', { documents });
}

/**
 * Sends this one event and leaves the files, hashes and documents as they were told before.
 */
export function loseService(): void {
  tell('serviceReach', { isAway: true });
}

/** As many documents as are asked for, all of them ready. Answers what has the page read them. */
export function createLargeFolder(fileCount: number): () => void {
  // 8 kinds, so `i >> 3` in the paths below goes up by one after each round of them.
  const kinds = ['계약서', '회의록', '보고서', '견적', 'Budget', 'Invoice', 'agreement', 'Minutes'];
  // With 100 files, index 9 lies in folder `2024`, in `회의록 1`, as `회의록 71.pdf`: 2015 + 9, 9 >> 3 =
  // 1, and 71271 % 100 = 71. As 7919 is prime, the file numbers are all different unless the count
  // is a multiple of it, and they come in scattered order.
  const paths = Array.from({ length: fileCount }, (_, i) => {
    const kind = kinds[i % kinds.length] ?? '';
    return joinPath(
      `${2015 + (i % 10)}`,
      `${kind} ${(i >> 3) % 90}`,
      `${kind} ${(i * 7919) % fileCount}.pdf`,
    );
  });
  const entries = paths.map((path): FileTreeEntry => ({ path, isFolder: false }));
  const updates = Object.fromEntries(paths.map((path) => [path, path]));
  const documents = paths.map((path, documentId) => ({ documentId, md5Hash: path, status: 'COMPLETED' }));
  // Only sends the lists built above, so a repeated reading costs no time for making them.
  return () => {
    tell('updateFileTree', {
      entries,
      unsupportedPaths: [],
      reconcileBlocked: true,
      retainedHashes: {},
    });
    tell('hashUpdate', { updates });
    tell('documentUpdate', { documents });
  };
}
