import { setTimeout as sleep } from 'node:timers/promises';
import { processesWith, type RunningProcess } from './processes.ts';

/** Windows takes long to list its processes. */
const PAUSE_MS = process.platform === 'win32' ? 2000 : 200;

/**
 * Waits until no application runs on the user's data, and asks the running one to end once the signal comes.
 * On Electron one that starts itself again goes on as another process, which nobody else watches.
 */
export async function untilNoneRuns(userData: string, stopping: AbortSignal): Promise<void> {
  let asked: number | undefined;
  for (;;) {
    const application = await findApplication(userData);
    if (!application) return;
    if (stopping.aborted && application.id !== asked) {
      asked = application.id;
      askToEnd(asked);
    }
    await sleep(PAUSE_MS);
  }
}

export async function findApplication(userData: string): Promise<RunningProcess | undefined> {
  return (await processesWith(userData)).find((found) => isApplication(found, userData));
}

/** Not a part of its browser; but what waits for its end in order to start it again is about to be one. */
function isApplication({ command }: RunningProcess, userData: string): boolean {
  const args = `${command.replaceAll('"', ' ')} `;
  return args.includes(`--user-data-dir=${userData} `) && !/--type=(?!relauncher)/.test(args);
}

function askToEnd(processId: number): void {
  try {
    process.kill(processId, 'SIGTERM');
  } catch {
    // It was faster.
  }
}
