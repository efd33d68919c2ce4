import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

export interface RunningProcess {
  id: number;
  command: string;
}

const [program, ...args] =
  process.platform === 'win32'
    ? [
        'powershell',
        '-NoProfile',
        '-Command',
        '[Console]::OutputEncoding = [Text.Encoding]::UTF8; Get-CimInstance Win32_Process | ForEach-Object { "$($_.ProcessId) $($_.CommandLine)" }',
      ]
    : ['ps', '-axww', '-o', 'pid=,args='];

/** The processes of this machine that were given the folder, or a file in it. */
export async function processesWith(folder: string): Promise<RunningProcess[]> {
  const { stdout } = await promisify(execFile)(program as string, args, { maxBuffer: Infinity });
  return stdout
    .split(/\r?\n/)
    .filter((line) => line.includes(folder))
    .map((line) => ({ id: Number.parseInt(line, 10), command: line.trim().replace(/^\d+ /, '') }));
}
