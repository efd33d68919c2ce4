import { beforeEach, expect, test, vi } from 'vitest';
import { pageStore } from '#renderer/shared/page-store.ts';
import type { ProjectDocument } from '#shared/ipc/namespaces/doc-sync.ts';
import { md5ToDocumentAtom, pathToMd5Atom } from '../project/documents.ts';
import { projectPathAtom } from '../project/project.ts';
import { composers } from './composer.ts';
import { tagPaths } from './tag-paths.ts';

// The paths below use the separator of macOS.
vi.hoisted(() => vi.stubGlobal('platform', 'darwin'));

const inLetters = (path: string) => path.normalize('NFD');
const file = `문서/${inLetters('계약서')}.pdf`;

beforeEach(() => {
  const document = { documentId: 1, md5Hash: 'md5', status: 'COMPLETED' } as ProjectDocument;
  pageStore.set(projectPathAtom, '/김');
  pageStore.set(pathToMd5Atom, new Map([[file, 'md5']]));
  pageStore.set(md5ToDocumentAtom, new Map([['md5', document]]));
  composers.home.reset();
});

test.each([
  ['in decomposed form', inLetters],
  ['in composed form', (path: string) => path.normalize('NFC')],
])('files and folders dropped with names %s are tagged with the project’s spelling', (_form, write) => {
  tagPaths([write('/김/문서/계약서.pdf'), write('/김/문서')], composers.home);
  expect(pageStore.get(composers.home.fileMetasAtom)).toEqual([
    { path: file, isFolder: false },
    { path: '문서', isFolder: true },
  ]);
});
