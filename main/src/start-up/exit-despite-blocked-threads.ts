import { session } from 'electron';
import { pause } from '../core/async/pause.ts';
import { terminateBusyThreads } from '../core/threads/worker-pool.ts';

const TIME_LIMIT_MS = 1000;
const CHECK_INTERVAL_MS = 50;

/**
 * Call it when everything is stored. Threads that are blocked by an unresponsive drive would keep the process
 * from exiting; if there are any, it exits immediately.
 */
export async function exitDespiteBlockedThreads(sessionPartition: string): Promise<void> {
  terminateBusyThreads();
  const limit = performance.now() + TIME_LIMIT_MS;
  while (hasBlockedWork()) {
    if (performance.now() > limit) {
      session.fromPartition(sessionPartition).flushStorageData();
      process.once('exit', () => process.kill(process.pid, 'SIGKILL'));
      return;
    }
    await pause(CHECK_INTERVAL_MS);
  }
}

function hasBlockedWork(): boolean {
  return (
    terminateBusyThreads() > 0 || process.getActiveResourcesInfo().some((name) => name.startsWith('FSReq'))
  );
}
