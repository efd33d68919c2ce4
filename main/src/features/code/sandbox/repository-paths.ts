import { join } from 'node:path';
import { isWithin } from '../../../core/paths/is-within.ts';
import type { Repository } from '../git/repository.ts';

export interface RepositoryPaths {
  writablePaths: string[];
  protectedPaths: string[];
}

/**
 * The paths that the agent must write to commit, and those that it may not change: a repository's hooks and settings
 * name programs, which the user's own git would run outside of the sandbox.
 */
export function repositoryPathsOf(folder: string, repository: Repository | undefined): RepositoryPaths {
  // Protected even if they don't exist yet, so that the agent can't create them.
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
