import { atom } from 'jotai';
import { baseName } from '#renderer/shared/paths.ts';
import type { DocSyncBusyState } from '#shared/ipc/namespaces/doc-sync.ts';
import type { FolderState, IntegratedProjectListing } from '#shared/ipc/namespaces/project.ts';

/** The folder that this window shows; null without one. */
export const projectPathAtom = atom<string | null>(null);

/** The service's id of the folder; null until it has answered. */
export const projectIdAtom = atom<number | null>(null);

/** The folder could not become a project; its id stays null. */
export const projectLoadFailedAtom = atom(false);

/** The user's projects that are made of several folders. */
export const integratedProjectsAtom = atom<readonly IntegratedProjectListing[]>([]);

/** The one that is open; null when the open project is a plain folder. */
export const currentIntegratedProjectAtom = atom((get) => {
  const path = get(projectPathAtom);
  return get(integratedProjectsAtom).find(({ projectPath }) => projectPath === path) ?? null;
});

export const projectNameAtom = atom((get) => {
  const path = get(projectPathAtom);
  return path === null ? null : (get(currentIntegratedProjectAtom)?.name ?? baseName(path));
});

/**
 * Where people find the files of the project. Of an integrated one that is one of its folders: what is put beside the
 * links to them is never read.
 */
export const filesPathAtom = atom((get) => {
  const source = get(currentIntegratedProjectAtom)?.sources.find(({ isAvailable }) => isAvailable);
  return source?.path ?? get(projectPathAtom);
});

export const hasActiveProjectAtom = atom((get) => get(projectPathAtom) !== null);

export const isProjectLoadingAtom = atom((get) => get(hasActiveProjectAtom) && get(projectIdAtom) === null);

/** Whether the open folder can be read at present. */
export const folderStateAtom = atom<FolderState>('readable');

/** The folder that waits for its user to give up the work under way in the present one. */
export const pendingSwitchPathAtom = atom<string | null>(null);
export const pendingSwitchBusyStateAtom = atom<DocSyncBusyState | null>(null);

/** What went wrong with the project as a whole: a key of the error texts and its values. */
export const analysisErrorAtom = atom<{ messageKey: string; params?: Record<string, unknown> } | null>(null);
