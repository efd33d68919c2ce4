// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { areDocumentsAwaitedAtom, md5ToDocumentAtom } from '#renderer/features/project/documents.ts';
import { projectIdAtom, projectPathAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { findCitedPath } from './cited-path.ts';

test('a service that never tells of its documents keeps nobody from the stored passage', async () => {
  const limit = new AbortController();
  vi.spyOn(AbortSignal, 'timeout').mockReturnValue(limit.signal);
  pageStore.set(projectPathAtom, '/folder');
  pageStore.set(projectIdAtom, 1);
  pageStore.set(md5ToDocumentAtom, null);
  expect(pageStore.get(areDocumentsAwaitedAtom)).toBe(true);
  const found = findCitedPath(1);
  limit.abort();
  expect(await found).toBeUndefined();
});
