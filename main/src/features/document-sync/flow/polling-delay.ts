import { isSlowUnchangedScan, type SyncCycleResult } from '../cycle/run-cycle.ts';

const MINUTE = 60_000;
const SCOPE_GROUP_WAIT_MS = 5 * MINUTE;
const SLOW_SCAN_MIN_DELAY_MS = 30_000;
const SLOW_SCAN_MAX_DELAY_MS = 5 * MINUTE;

export interface PollingSituation {
  /** 0 turns polling off. */
  configuredIntervalMs: number;
  isScopeGroupWaiting: boolean;
  cycleResult?: SyncCycleResult;
  /** Slow looks at an unchanged folder in a row, the last one counted. */
  consecutiveSlowUnchangedScanCount: number;
}

export interface PollingDelay {
  delayMs: number;
  reason: 'configured_interval' | 'scope_group_wait' | 'slow_unchanged_scan';
}

/** The wait until the next scan. It grows while slow scans find no changes. */
export function computePollingDelay({
  configuredIntervalMs,
  isScopeGroupWaiting,
  cycleResult,
  consecutiveSlowUnchangedScanCount,
}: PollingSituation): PollingDelay {
  if (configuredIntervalMs <= 0) return { delayMs: 0, reason: 'configured_interval' };
  if (isScopeGroupWaiting) {
    return { delayMs: Math.max(configuredIntervalMs, SCOPE_GROUP_WAIT_MS), reason: 'scope_group_wait' };
  }
  if (cycleResult?.kind !== 'applied' || !isSlowUnchangedScan(cycleResult)) {
    return { delayMs: configuredIntervalMs, reason: 'configured_interval' };
  }
  const growing = cycleResult.scanDurationMs * 2 ** Math.max(1, consecutiveSlowUnchangedScanCount);
  const delayMs = Math.min(
    SLOW_SCAN_MAX_DELAY_MS,
    Math.max(SLOW_SCAN_MIN_DELAY_MS, configuredIntervalMs, growing),
  );
  return { delayMs, reason: 'slow_unchanged_scan' };
}
