import { atom } from 'jotai';
import type { FileFailure, JobStage, ProjectDocument } from '#shared/ipc/namespaces/doc-sync.ts';
import {
  folderStateAtom,
  hasActiveProjectAtom,
  isProjectLoadingAtom,
  projectLoadFailedAtom,
} from './project.ts';

export interface FileNode {
  name: string;
  /** Relative to the project folder, with the platform's separator. */
  path: string;
  isDirectory: false;
  /** Questions can cover it. */
  isValid: boolean;
  reasonKey?: string;
  reasonParams?: Record<string, string | number>;
}

export interface FolderNode {
  name: string;
  path: string;
  isDirectory: true;
  isAccessible: boolean;
  reasonKey?: string;
  children: readonly FileTreeNode[];
}

export type FileTreeNode = FileNode | FolderNode;

export interface InvalidFile {
  filePath: string;
  errorKey: string;
  errorParams: Record<string, string | number>;
}

/** Null while a tree is awaited. */
export const fileTreeAtom = atom<readonly FileTreeNode[] | null>(null);
export const fileTreeLoadStatusAtom = atom<'idle' | 'loading' | 'ready'>('idle');

/** Of a folder that is out of reach there comes none. */
export const isFileTreeAwaitedAtom = atom(
  (get) => get(fileTreeLoadStatusAtom) === 'loading' && get(folderStateAtom) === 'readable',
);

/** Files of the last tree, folders not counted; null until there is one. */
export const totalFileCountAtom = atom<number | null>(null);
export const validFileCountAtom = atom<number | null>(null);
export const invalidFilesAtom = atom<readonly InvalidFile[] | null>(null);

/** Some file of the tree still waits for its content hash. */
export const isLocalSyncingAtom = atom(false);
export const lastSyncedAtAtom = atom<number | null>(null);

/** Asks to forget the known hashes: all of them, or that of one path. */
export const hashClearRequestAtom = atom<string | null>(null);

/** The service does not answer: what is on its way waits for it. */
export const isServiceAwayAtom = atom(false);

/** Files that failed on this machine for good, by path. */
export const jobFailuresAtom = atom<ReadonlyMap<string, FileFailure>>(new Map());
export const localJobProgressAtom = atom<ReadonlyMap<string, JobStage>>(new Map());

/** The paths that questions can cover once their documents are ready. */
export const syncablePathsAtom = atom<ReadonlySet<string>>(new Set<string>());

/** Null until the folder's hashes are known. */
export const pathToMd5Atom = atom<ReadonlyMap<string, string> | null>(null);
export const md5ToDocumentAtom = atom<ReadonlyMap<string, ProjectDocument> | null>(null);

/** The files with a certain content. */
export const md5ToPathsAtom = atom((get): ReadonlyMap<string, readonly string[]> | null => {
  const hashes = get(pathToMd5Atom);
  if (!hashes) return null;
  const paths = new Map<string, string[]>();
  for (const [path, hash] of hashes) {
    const equal = paths.get(hash);
    if (equal) equal.push(path);
    else paths.set(hash, [path]);
  }
  return paths;
});

export const docIdToMd5Atom = atom((get) => {
  const documents = get(md5ToDocumentAtom);
  return (
    documents && new Map([...documents.values()].map(({ documentId, md5Hash }) => [documentId, md5Hash]))
  );
});

/** A page that has just been loaded can't tell yet which file holds a document. */
export const areDocumentsAwaitedAtom = atom((get) => {
  if (get(isServiceAwayAtom) || get(projectLoadFailedAtom)) return false;
  if (get(isProjectLoadingAtom) || get(isFileTreeAwaitedAtom)) return true;
  const areHashesAwaited = get(pathToMd5Atom) === null && get(isLocalSyncingAtom);
  return areHashesAwaited || (get(hasActiveProjectAtom) && get(md5ToDocumentAtom) === null);
});
