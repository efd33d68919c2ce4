import { resolve } from 'node:path';
import { withinTimeLimit } from '#shared/async/within-time-limit.ts';
import { comparablePath } from '../comparable-path.ts';
import { isFolder } from './files.ts';
import type { ProjectContext } from './places.ts';

const MOST_RECENT_PROJECTS = 10;
/** Every question in the chat waits for this, and the drive of a recent project may not respond. */
const ANSWERS_WITHIN_MS = 1000;

/** The project folder of a window, and the recent ones that exist. */
export async function findProjects(
  projectPath: string | null,
  getRecentProjects: (limit: number) => Promise<string[]>,
): Promise<ProjectContext> {
  const platform = process.platform === 'win32' ? 'windows' : 'mac';
  const comparable = (path: string) => comparablePath(platform, resolve(path));
  const recent = await getRecentProjects(MOST_RECENT_PROJECTS + 1).catch(() => []);
  const others = recent.filter(
    (path) => path && !(projectPath && comparable(path) === comparable(projectPath)),
  );
  const exist = await Promise.all(
    others.map((path) => withinTimeLimit(isFolder(path), ANSWERS_WITHIN_MS).catch(() => false)),
  );
  return {
    projectPath,
    recentProjects: others.filter((_, index) => exist[index]).slice(0, MOST_RECENT_PROJECTS),
  };
}
