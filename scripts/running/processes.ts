import { execFile } from 'node:child_process';
import { readdir, readFile } from 'node:fs/promises';
import { promisify } from 'node:util';

export interface RunningProcess {
  id: number;
  command: string;
}

const LIST_ON_WINDOWS =
  '[Console]::OutputEncoding = [Text.Encoding]::UTF8; Get-CimInstance Win32_Process | ForEach-Object { "$($_.ProcessId) $($_.CommandLine)" }';

/** The processes of this machine that were given the folder, or a file in it. */
export async function processesWith(folder: string): Promise<RunningProcess[]> {
  return (await listProcesses()).filter(({ command }) => command.includes(folder));
}

/** One that has ended counts as running no longer, although nobody may have collected it yet. */
export async function isRunning(processId: number): Promise<boolean> {
  return (await listProcesses()).some(({ id, command }) => id === processId && command !== '');
}

function listProcesses(): Promise<RunningProcess[]> {
  switch (process.platform) {
    case 'win32':
      return listedBy('powershell', '-NoProfile', '-Command', LIST_ON_WINDOWS);
    case 'linux':
      return listedInFiles();
    default:
      return listedBy('ps', '-axww', '-o', 'pid=,args=');
  }
}

async function listedBy(program: string, ...args: string[]): Promise<RunningProcess[]> {
  const { stdout } = await promisify(execFile)(program, args, { maxBuffer: Infinity });
  return stdout
    .split(/\r?\n/)
    .map((line) => ({ id: Number.parseInt(line, 10), command: line.trim().replace(/^\d+ /, '') }));
}

/** Small installations of Linux lack `ps`. */
async function listedInFiles(): Promise<RunningProcess[]> {
  const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name));
  return Promise.all(
    ids.map(async (id) => {
      // One that has ended meanwhile has no arguments.
      const args = await readFile(`/proc/${id}/cmdline`, 'utf8').catch(() => '');
      return { id: Number(id), command: args.replaceAll('\0', ' ').trim() };
    }),
  );
}
