import { projectActions } from '../project/project-actions.ts';

/** From the application's menu, and from the address of a window that was opened for a folder. */
export function watchOpenProjectRequests(): () => void {
  const open = (path: string) => void projectActions.openProject(path);
  const stop = window.torvan.project.setListener('openProject', open);
  const path = new URLSearchParams(location.search).get('projectPath');
  if (path) {
    history.replaceState(history.state, '', location.pathname);
    open(path);
  }
  return stop;
}
