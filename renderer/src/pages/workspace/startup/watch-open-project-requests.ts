import { pageStore } from '#renderer/features/page-values/page-store.ts';
import { projectPathAtom } from '#renderer/features/page-values/project.ts';
import { projectActions } from '../project/project-actions.ts';

/**
 * From the application's menu, and from the address of a window that was opened for a folder. A page that is
 * loaded again shows the folder that it showed before.
 */
export function watchOpenProjectRequests(): () => void {
  const open = (path: string) => void projectActions.openProject(path);
  const remember = (projectPath: string | null) =>
    history.replaceState({ projectPath }, '', location.pathname);
  const stops = [
    window.torvan.project.setListener('openProject', open),
    pageStore.sub(projectPathAtom, () => remember(pageStore.get(projectPathAtom))),
  ];
  const path = new URLSearchParams(location.search).get('projectPath') ?? history.state?.projectPath;
  if (path) {
    remember(path);
    open(path);
  }
  return () => stops.forEach((stop) => void stop());
}
