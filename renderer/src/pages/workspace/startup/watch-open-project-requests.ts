import { codeFolderToOpenAtom } from '#renderer/features/code/folders/folder-to-open.ts';
import { isChatModeAtom } from '#renderer/features/layout/workspace-mode.ts';
import { projectPathAtom } from '#renderer/features/project/project.ts';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { projectActions } from '../project/project-actions.ts';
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

/** From the application's menu. */
export function watchOpenProjectRequests(): () => void {
  const open = (path: string) => void projectActions.openProject(path);
  /** What is opened for the agent stays on this computer. */
  const openInMode = (path: string) =>
    pageStore.get(isChatModeAtom) ? open(path) : pageStore.set(codeFolderToOpenAtom, path);
  const remember = (path: string | null) =>
    path === null ? sessionStorage.removeItem(KEY) : sessionStorage.setItem(KEY, path);
  const stops = [
    window.torvan.project.setListener('openProject', openInMode),
    pageStore.sub(projectPathAtom, () => remember(pageStore.get(projectPathAtom))),
  ];
  return joinStops(stops);
}
