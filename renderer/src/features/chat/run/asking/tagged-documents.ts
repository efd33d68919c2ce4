import type { FileMeta } from '#renderer/features/composer/composer.ts';
import { md5ToDocumentAtom, pathToMd5Atom } from '#renderer/features/project/documents.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { isStrictlyInside } from '#renderer/shared/paths.ts';

/** The service's ids of the tagged documents, without those that are not processed yet. */
export function taggedDocuments(tags: readonly FileMeta[]): number[] {
  if (tags.length === 0) return [];
  const documents = pageStore.get(md5ToDocumentAtom);
  const files = [...(pageStore.get(pathToMd5Atom) ?? [])].filter(([path]) =>
    tags.some((tag) => (tag.isFolder ? isStrictlyInside(path, tag.path) : tag.path === path)),
  );
  const ids = files.flatMap(([, md5]) => {
    const document = documents?.get(md5);
    return document?.status === 'COMPLETED' ? document.documentId : [];
  });
  return [...new Set(ids)];
}
