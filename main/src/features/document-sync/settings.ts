import type { ConfigService } from '../../core/config/config-service.ts';
import type { FileFilter } from './cycle/request.ts';

const DEFAULT_INTERVAL_SEC = 10;
const MIN_INTERVAL_SEC = 3;

type Config = Pick<ConfigService, 'get'>;

/** The polling interval of a project; 0 turns polling off. */
export function resolvePollingIntervalMs(config: Config, projectId: number): number {
  const own = config.get(`project.${projectId}.pollingIntervalSec`);
  const common = config.get('sync.pollingIntervalSec');
  const seconds = [own, common].find(isNumber) ?? DEFAULT_INTERVAL_SEC;
  return seconds > 0 ? Math.round(Math.max(MIN_INTERVAL_SEC, seconds) * 1000) : 0;
}

/** The patterns of all projects, followed by this one's own. */
export function resolveFileFilter(config: Config, projectId: number): FileFilter {
  const patternsOf = (kind: 'include' | 'exclude') =>
    [`sync.${kind}Patterns`, `project.${projectId}.${kind}Patterns`].flatMap((key) =>
      toPatterns(config.get(key)),
    );
  return { include: patternsOf('include'), exclude: patternsOf('exclude') };
}

/** Which project a setting is for; "all" for those of every project, none when it means nothing here. */
export function projectOfSetting(key: string): number | 'all' | undefined {
  const [, scope, projectId] =
    /^(sync|project\.(\d+))\.(?:pollingIntervalSec|includePatterns|excludePatterns)$/.exec(key) ?? [];
  if (scope === 'sync') return 'all';
  return projectId === undefined ? undefined : Number(projectId);
}

function isNumber(value: unknown): value is number {
  return typeof value === 'number' && !Number.isNaN(value);
}

function toPatterns(value: unknown): string[] {
  return Array.isArray(value) && value.every((pattern) => typeof pattern === 'string') ? value : [];
}
