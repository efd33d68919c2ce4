import { readlink } from 'node:fs/promises';
import { processesWith } from '#scripts/running/processes.ts';

/** The agent servers that run in a folder. Linux tells. */
export async function serverPids(folder: string): Promise<number[]> {
  const servers = await processesWith('/opencode serve ');
  // One that has ended meanwhile has no folder.
  const folders = await Promise.all(servers.map(({ id }) => readlink(`/proc/${id}/cwd`).catch(() => '')));
  return servers.filter((_, index) => folders[index] === folder).map(({ id }) => id);
}
