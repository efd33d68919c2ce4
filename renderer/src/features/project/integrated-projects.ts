import { atom } from 'jotai';
import { pageStore } from '#renderer/shared/page-store.ts';
import type { IntegratedProjectListing } from '#shared/ipc/namespaces/project.ts';
import { projectPathAtom } from './project.ts';

/** The user's projects that are made of several folders. */
export const integratedProjectsAtom = atom<readonly IntegratedProjectListing[]>([]);

/** The one that is open; null when the open project is a plain folder. */
export const currentIntegratedProjectAtom = atom((get) => {
  const path = get(projectPathAtom);
  return get(integratedProjectsAtom).find(({ projectPath }) => projectPath === path) ?? null;
});

/** Reads them anew; what is known stays when that fails. */
export async function refreshIntegratedProjects(): Promise<void> {
  const result = await window.torvan.project.listIntegratedProjects();
  if (result.ok) pageStore.set(integratedProjectsAtom, result.data);
}

/** Sources come and go: so they are looked at with each folder that opens. */
export function watchIntegratedProjects(): () => void {
  void refreshIntegratedProjects();
  return pageStore.sub(projectPathAtom, () => void refreshIntegratedProjects());
}
