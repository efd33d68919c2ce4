import { codeFolderToOpenAtom } from '#renderer/features/code/folders/folder-to-open.ts';
import { isChatModeAtom } from '#renderer/features/layout/workspace-mode.ts';
import { projectPathAtom } from '#renderer/features/project/project.ts';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { projectActions } from '../project/project-actions.ts';
import { rememberFolderOfWindow } from './folder-of-window.ts';

/** From the application's menu. */
export function watchOpenProjectRequests(): () => void {
  const open = (path: string) => void projectActions.openProject(path);
  /** What is opened for the agent stays on this computer. */
  const openInMode = (path: string) =>
    pageStore.get(isChatModeAtom) ? open(path) : pageStore.set(codeFolderToOpenAtom, path);
  const stops = [
    window.torvan.project.setListener('openProject', openInMode),
    pageStore.sub(projectPathAtom, () => rememberFolderOfWindow(pageStore.get(projectPathAtom))),
  ];
  return joinStops(stops);
}
