import { projectPathAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { askForProjectIdAhead } from '../project/project-id.ts';

const KEY = 'project-path';

/**
 * The folder that the window was opened for, by its address. A page that is loaded again, even after a crash, shows the
 * folder that it showed before.
 */
export function openFolderOfWindow(): void {
  const path = new URLSearchParams(location.search).get('projectPath') ?? sessionStorage.getItem(KEY);
  if (!path) return;
  sessionStorage.setItem(KEY, path);
  history.replaceState(null, '', location.pathname);
  pageStore.set(projectPathAtom, path);
  askForProjectIdAhead(path);
}

export function rememberFolderOfWindow(path: string | null): void {
  if (path === null) sessionStorage.removeItem(KEY);
  else sessionStorage.setItem(KEY, path);
}
