import i18next from 'i18next';
import { toast } from 'sonner';
import { md5ToDocumentAtom, pathToMd5Atom } from '#renderer/features/project/documents.ts';
import { projectPathAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import {
  baseName,
  extensionOf,
  isAbsolutePath,
  isStrictlyInside,
  pathCompareKey,
  pathSeparator,
  toProjectRelativePath,
} from '#renderer/shared/paths.ts';
import { type Composer, composers, type FileMeta } from './composer.ts';

/** Tags files and folders in a question, and shows why others can't be tagged. The paths may be absolute. */
export function tagPaths(paths: readonly string[], composer: Composer = composers.chatWindow): void {
  const refusals = new Set<string>();
  for (const path of paths) {
    const meta = toFileMeta(toProjectRelativePath(path, pageStore.get(projectPathAtom)));
    if (typeof meta === 'string') refusals.add(i18next.t(`chat:${meta}`));
    else if (composer.addFileMetas([meta]).length === 0) refusals.add(i18next.t('chat:tagAlreadyAdded'));
  }
  for (const refusal of refusals) toast.error(refusal);
  composer.requestFocus();
}

/** Creates the tag for a file or folder of the project. If that isn't possible, it shows why. */
export function toTag(path: string): FileMeta | undefined {
  const meta = toFileMeta(path);
  if (typeof meta !== 'string') return meta;
  toast.error(i18next.t(`chat:${meta}`));
  return undefined;
}

type Refusal =
  | 'fileNotInProject'
  | 'projectFolderTagNotAllowed'
  | 'fileTagOutsideProject'
  | 'fileTagProcessingRequired'
  | 'folderTagEmpty';

function toFileMeta(given: string): FileMeta | Refusal {
  if (given === '') return 'projectFolderTagNotAllowed';
  if (isAbsolutePath(given)) return 'fileTagOutsideProject';
  const hashes = pageStore.get(pathToMd5Atom) ?? new Map<string, string>();
  const path = hashes.has(given) ? given : spellingInProject(given, hashes.keys());
  const documents = pageStore.get(md5ToDocumentAtom);
  const isReady = (md5: string) => documents?.get(md5)?.status === 'COMPLETED';
  const md5 = hashes.get(path);
  if (md5 !== undefined) return isReady(md5) ? { path, isFolder: false } : 'fileTagProcessingRequired';
  const isFolder = [...hashes].some(([file, hash]) => isReady(hash) && isStrictlyInside(file, path));
  if (isFolder) return { path, isFolder };
  return extensionOf(baseName(path)) === '' ? 'folderTagEmpty' : 'fileNotInProject';
}

/** Finds the project's spelling of a path. The system may write the same letters in another Unicode form. */
function spellingInProject(path: string, files: Iterable<string>): string {
  const key = pathCompareKey(path);
  const depth = path.split(pathSeparator).length;
  for (const file of files) {
    const parts = file.split(pathSeparator);
    if (parts.length < depth) continue;
    const spelling = parts.slice(0, depth).join(pathSeparator);
    if (pathCompareKey(spelling) === key) return spelling;
  }
  return path;
}
