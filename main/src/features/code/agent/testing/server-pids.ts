import { readlink } from 'node:fs/promises';
import { processesWith } from '#scripts/running/processes.ts';

/** The process ids of the agent servers that run in a folder. Works on Linux only. */
export async function serverPids(folder: string): Promise<number[]> {
  const servers = await processesWith('/opencode serve ');
  // The entry in `/proc` is missing if a server has just ended.
  const folders = await Promise.all(servers.map(({ id }) => readlink(`/proc/${id}/cwd`).catch(() => '')));
  return servers.filter((_, index) => folders[index] === folder).map(({ id }) => id);
}
