import { workspaceStarters } from './workspace-starters.ts';

let activeRun: (() => void) | undefined;

/** Starts what the page follows all along, and returns what ends it. A second call changes nothing. */
export function runWorkspaceStartup(): () => void {
  if (activeRun) return activeRun;
  const stack = new DisposableStack();
  for (const start of workspaceStarters) {
    try {
      stack.defer(start());
    } catch (error) {
      console.error('[WORKSPACE] 시작 작업 실패', start.name, error);
    }
  }
  const run = () => {
    if (activeRun !== run) return;
    activeRun = undefined;
    stack.dispose();
  };
  activeRun = run;
  return run;
}
