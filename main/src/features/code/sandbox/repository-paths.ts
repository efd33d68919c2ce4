import { join } from 'node:path';
import { isWithin } from '../../../core/paths/is-within.ts';
import type { Repository } from '../git/repository.ts';

export interface RepositoryPaths {
  writablePaths: string[];
  protectedPaths: string[];
}

/**
 * What the agent may write besides its folder to commit there, and what it may not: hooks and settings of the
 * repository name programs, which the user's own git would run outside of the sandbox.
 */
export function repositoryPathsOf(folder: string, repository: Repository | undefined): RepositoryPaths {
  // Protected even before they exist, so that nobody else creates them.
  const own = join(folder, '.git');
  const protectedPaths = [join(own, 'hooks'), join(own, 'config')];
  if (!repository) return { writablePaths: [folder], protectedPaths };
  const { gitDir, commonDir } = repository;
  return {
    writablePaths: [folder, ...new Set([gitDir, commonDir].filter((path) => !isWithin(folder, path)))],
    protectedPaths: [
      ...new Set([
        ...protectedPaths,
        join(commonDir, 'hooks'),
        join(commonDir, 'config'),
        join(gitDir, 'config.worktree'),
      ]),
    ],
  };
}
