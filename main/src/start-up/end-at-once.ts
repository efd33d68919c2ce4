import { session } from 'electron';
import { pause } from '../core/async/pause.ts';
import { endBusyThreads } from '../core/threads/answering-threads.ts';

const TIME_LIMIT_MS = 1000;
const LOOK_AGAIN_MS = 50;

/**
 * Call it when everything is stored. Threads that are blocked by an unresponsive drive would keep the process
 * from exiting; if there are any, it exits immediately.
 */
export async function endDespiteSilentDrives(sessionPartition: string): Promise<void> {
  endBusyThreads();
  const limit = performance.now() + TIME_LIMIT_MS;
  while (isSomebodyWaiting()) {
    if (performance.now() > limit) {
      session.fromPartition(sessionPartition).flushStorageData();
      process.once('exit', () => process.kill(process.pid, 'SIGKILL'));
      return;
    }
    await pause(LOOK_AGAIN_MS);
  }
}

function isSomebodyWaiting(): boolean {
  return endBusyThreads() > 0 || process.getActiveResourcesInfo().some((name) => name.startsWith('FSReq'));
}
