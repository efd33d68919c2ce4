import { readFileSync } from 'node:fs';

/** Whether the process works. In a container an ended one may keep its number, as nothing there collects it. */
export function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return process.platform !== 'linux' || !/\) Z /.test(readFileSync(`/proc/${pid}/stat`, 'latin1'));
  } catch {
    return false;
  }
}
