import { useConfig } from '#renderer/shared/config/use-config.ts';
import { settingValue } from '#shared/settings/user-settings.ts';

export interface FilePatterns {
  includePatterns: readonly string[];
  setIncludePatterns: (patterns: readonly string[]) => void;
  excludePatterns: readonly string[];
  setExcludePatterns: (patterns: readonly string[]) => void;
}

interface SyncSettings<Interval> extends FilePatterns {
  pollingIntervalSec: Interval;
  setPollingIntervalSec: (seconds: Interval) => void;
}

export const DEFAULT_INTERVAL_SEC = settingValue('sync.pollingIntervalSec', null);

const noPatterns: readonly string[] = [];

export function useAppSyncSettings(): SyncSettings<number> {
  const [pollingIntervalSec, setPollingIntervalSec] = useConfig('sync.pollingIntervalSec');
  return { pollingIntervalSec, setPollingIntervalSec, ...useFilePatterns('sync') };
}

/** Join those of all folders; null stands for their interval. Without a project nothing is stored. */
export function useProjectSyncSettings(projectId: number | null): SyncSettings<number | null> {
  const prefix = projectId === null ? null : (`project.${projectId}` as const);
  const [pollingIntervalSec, setPollingIntervalSec] = useConfig(prefix && `${prefix}.pollingIntervalSec`);
  return { pollingIntervalSec, setPollingIntervalSec, ...useFilePatterns(prefix) };
}

function useFilePatterns(prefix: 'sync' | `project.${number}` | null): FilePatterns {
  const [includePatterns, setIncludePatterns] = useConfig(prefix && `${prefix}.includePatterns`);
  const [excludePatterns, setExcludePatterns] = useConfig(prefix && `${prefix}.excludePatterns`);
  return {
    includePatterns: includePatterns ?? noPatterns,
    setIncludePatterns,
    excludePatterns: excludePatterns ?? noPatterns,
    setExcludePatterns,
  };
}
