import { areUploadsHeld, SMALLEST_POLLING_INTERVAL_SEC } from '#shared/settings/user-settings.ts';
import type { ConfigService } from '../../core/config/config-service.ts';
import type { FileFilter } from './cycle/request.ts';

type Config = Pick<ConfigService, 'get'>;

/** The polling interval of a project; 0 turns polling off. */
export function resolvePollingIntervalMs(config: Config, projectId: number): number {
  const seconds =
    config.get(`project.${projectId}.pollingIntervalSec`) ?? config.get('sync.pollingIntervalSec');
  return seconds > 0 ? Math.round(Math.max(SMALLEST_POLLING_INTERVAL_SEC, seconds) * 1000) : 0;
}

/** The patterns of all projects, followed by this one's own. */
export function resolveFileFilter(config: Config, projectId: number): FileFilter {
  const patternsOf = (kind: 'include' | 'exclude') => [
    ...config.get(`sync.${kind}Patterns`),
    ...config.get(`project.${projectId}.${kind}Patterns`),
  ];
  return { include: patternsOf('include'), exclude: patternsOf('exclude') };
}

/** Whether documents stay here until the user has looked at the rules, some of which may be lost. */
export function resolveUploadsHeld(config: Config, projectId: number): boolean {
  return areUploadsHeld(
    config.get('sync.rulesLostAt'),
    config.get(`project.${projectId}.uploadsAgreedAfter`),
  );
}

/** Which project a setting is for; "all" for those of every project, none when it means nothing here. */
export function projectOfSetting(key: string): number | 'all' | undefined {
  const [, scope, projectId] =
    /^(sync|project\.(\d+))\.(?:pollingIntervalSec|includePatterns|excludePatterns|uploadsAgreedAfter)$/.exec(
      key,
    ) ?? [];
  if (scope === 'sync') return 'all';
  return projectId === undefined ? undefined : Number(projectId);
}
