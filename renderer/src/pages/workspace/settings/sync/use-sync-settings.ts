import { useConfig } from '#renderer/shared/config/use-config.ts';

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

export const DEFAULT_INTERVAL_SEC = 10;
export const SMALLEST_INTERVAL_SEC = 3;

const noPatterns: readonly string[] = [];

export function useAppSyncSettings(): SyncSettings<number> {
  return useSyncSettings<number>('sync', DEFAULT_INTERVAL_SEC);
}

/** Join those of all folders; null stands for their interval. Without a project nothing is kept. */
export function useProjectSyncSettings(projectId: number | null): SyncSettings<number | null> {
  return useSyncSettings<number | null>(projectId === null ? null : `project.${projectId}`, null);
}

function useSyncSettings<Interval>(prefix: string | null, defaultInterval: Interval): SyncSettings<Interval> {
  const keyOf = (name: string) => prefix && `${prefix}.${name}`;
  const [pollingIntervalSec, setPollingIntervalSec] = useConfig(keyOf('pollingIntervalSec'), defaultInterval);
  const [includePatterns, setIncludePatterns] = useConfig(keyOf('includePatterns'), noPatterns);
  const [excludePatterns, setExcludePatterns] = useConfig(keyOf('excludePatterns'), noPatterns);
  return {
    pollingIntervalSec,
    setPollingIntervalSec,
    includePatterns,
    setIncludePatterns,
    excludePatterns,
    setExcludePatterns,
  };
}
