import { execFileSync } from 'node:child_process';
import { readlinkSync } from 'node:fs';

/** The agent servers that run in a folder. Linux tells. */
export function serverPids(folder: string): number[] {
  const lines = execFileSync('ps', ['-A', '-o', 'pid=,args='], { encoding: 'utf8' }).split('\n');
  const servers = lines.filter((line) => /\/opencode serve /.test(line));
  return servers.map((line) => Number.parseInt(line, 10)).filter((pid) => folderOf(pid) === folder);
}

function folderOf(pid: number): string | undefined {
  try {
    return readlinkSync(`/proc/${pid}/cwd`);
  } catch {
    // It has ended.
    return undefined;
  }
}
