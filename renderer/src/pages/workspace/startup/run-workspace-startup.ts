import { areaLog } from '#shared/log/area-log.ts';
import { workspaceStarters } from './workspace-starters.ts';

const log = areaLog('WORKSPACE');

let activeRun: (() => void) | undefined;

/** Starts what the page follows all along, and returns what ends it. A second call changes nothing. */
export function runWorkspaceStartup(): () => void {
  if (activeRun) return activeRun;
  const stack = new DisposableStack();
  for (const start of workspaceStarters) {
    try {
      stack.defer(start());
    } catch (error) {
      log.error('시작 작업 실패', start.name, error);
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
