import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { docSyncLog } from '../log/doc-sync-log.ts';
import type { CycleStartPayload } from './request.ts';

const log = docSyncLog('scan', 'sync-cycle');

export interface IdleCycle {
  operationId: string;
  durationMs: number;
  scanDurationMs: number;
  validFileCount: number;
  start: CycleStartPayload;
}

interface SeenCycle extends IdleCycle {
  seenAt: number;
}

/** What each idle cycle would have logged. */
const SUPPRESSED_EVENTS = [
  'folder_scan_finished',
  'scan_cycle_started',
  'scan_entries_validated',
  'folder_snapshot_diffed',
  'scan_cycle_finished',
];

const cyclesByFolder = new Map<string, SeenCycle[]>();

/** Cycles without changes are logged as one summary a minute. */
export function recordIdleCycle(cycle: IdleCycle): void {
  const key = keyOf(cycle.start);
  const cycles = cyclesByFolder.get(key) ?? [];
  const seenAt = Date.now();
  cycles.push({ ...cycle, seenAt });
  cyclesByFolder.set(key, cycles);
  const firstSeenAt = cycles[0]?.seenAt ?? seenAt;
  if (seenAt - firstSeenAt >= diagnosticsRuntimeLimits.documentSyncScanIdleSummaryIntervalMs) {
    flushScanIdleSummary(cycle.start, cycle.operationId);
  }
}

export function flushScanIdleSummary(folder: FolderOfProject, operationId: string): void {
  const cycles = cyclesByFolder.get(keyOf(folder)) ?? [];
  cyclesByFolder.delete(keyOf(folder));
  const first = cycles[0];
  const last = cycles.at(-1);
  if (!first || !last) return;
  const { projectId, basePath, ...latestStart } = last.start;
  const durations = cycles.map(({ durationMs }) => durationMs);
  const scanDurations = cycles.map(({ scanDurationMs }) => scanDurationMs);
  log.info(
    'scan_cycle_idle_summary',
    {
      projectId,
      basePath,
      cycleCount: cycles.length,
      intervalMs: last.seenAt - first.seenAt,
      firstSeenAt: new Date(first.seenAt).toISOString(),
      lastSeenAt: new Date(last.seenAt).toISOString(),
      averageDurationMs: averageOf(durations),
      maxDurationMs: Math.max(...durations),
      averageScanDurationMs: averageOf(scanDurations),
      maxScanDurationMs: Math.max(...scanDurations),
      averageValidFileCount: averageOf(cycles.map(({ validFileCount }) => validFileCount)),
      lastValidFileCount: last.validFileCount,
      suppressedEventCounts: Object.fromEntries(SUPPRESSED_EVENTS.map((event) => [event, cycles.length])),
      latestStart,
    },
    { operationId },
  );
}

type FolderOfProject = Pick<CycleStartPayload, 'projectId' | 'basePath'>;

function keyOf({ projectId, basePath }: FolderOfProject): string {
  return `${projectId}:${basePath}`;
}

function averageOf(values: readonly number[]): number {
  return Math.round(values.reduce((sum, value) => sum + value, 0) / values.length);
}
