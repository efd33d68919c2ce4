import { useAtomValue } from 'jotai';
import {
  type FileTreeNode,
  jobFailuresAtom,
  md5ToDocumentAtom,
  pathToMd5Atom,
} from '#renderer/features/project/documents.ts';
import type { FileFailure } from '#shared/ipc/namespaces/doc-sync.ts';
import type { DocumentStatus } from '#shared/service-api/documents.ts';

export interface FileState {
  /** Of the document that the service made of the file. */
  status?: DocumentStatus;
  /** What the service says of that document. */
  remark?: FileFailure;
  /** It failed on this machine, whatever the service has of it. */
  failure?: FileFailure;
}

/** The file has changed, and its present content can't be read: it is locked, say, or written all the time. */
export const readFailures: ReadonlySet<string> = new Set([
  'HashFatal',
  'HashComputeError',
  'FileChangedRetryExhausted',
]);

/** Tells how far a file of the open project has come. */
export function useFileState(): (path: string) => FileState {
  const failures = useAtomValue(jobFailuresAtom);
  const hashes = useAtomValue(pathToMd5Atom);
  const documents = useAtomValue(md5ToDocumentAtom);
  return (path) => {
    const { status, remark } = documents?.get(hashes?.get(path) ?? '') ?? {};
    return { failure: failures.get(path), status, remark };
  };
}

/** Every file can: where nothing of it can be shown, its panel says why and leads to the file itself. */
export function canBeOpened(node: FileTreeNode): boolean {
  return !node.isDirectory || node.isAccessible;
}

/** What is still on its way will be covered by questions; what failed or can't be read won't. */
export function canBeAskedAbout(node: FileTreeNode, { status, failure }: FileState = {}): boolean {
  return node.isDirectory ? node.isAccessible : node.isValid && !failure && status !== 'FAILED';
}
