/*
 * Turns one reading of the machine into the number of threads allowed next. decideHasherWorkers
 * cleans the counts, lets judge pick the level of pressure, and adds the inputs to the answer so
 * that it can be logged whole. The functions keep no state: the caller has to pass
 * lowPressureStreak back in with the next load.
 */
import { diagnosticsRuntimeLimits as limits } from '#shared/diagnostics/limits.ts';
import type { DiskPressure } from './disk-io.ts';
import type { WorkerCostEstimate } from './worker-cost.ts';

export interface HasherLoad {
  /** The most threads there can be, and as many as there may be now. */
  maxWorkers: number;
  currentWorkers: number;
  /**
   * Null counts as no delay, so the processor load alone decides.
   */
  eventLoopP95Ms: number | null;
  systemCpuPercent: number;
  logicalCpuCount: number;
  diskPressure: DiskPressure;
  workerCostEstimate: WorkerCostEstimate;
  /** How often in a row there was room for more. */
  lowPressureStreak: number;
}

export interface HasherDecision {
  pressure: 'critical' | 'high' | 'balanced' | 'low';
  decision:
    | 'reduce_to_min_workers'
    | 'decrease_workers'
    | 'keep_workers'
    | 'block_increase'
    | 'increase_workers';
  /**
   * The limit that follows from the decision, equal to targetWorkers; the maxWorkers of the load
   * is found in hardMaxWorkers.
   */
  maxWorkers: number;
  targetWorkers: number;
  hardMaxWorkers: number;
  currentWorkers: number;
  reasons: string[];
  lowPressureStreak: number;
  diskPressure: DiskPressure;
  workerCostEstimate: WorkerCostEstimate;
}

type Verdict = Pick<HasherDecision, 'pressure' | 'decision' | 'reasons'> & {
  target: number;
  lowPressureStreak?: number;
};

/** How many threads may hash from now on, so that the machine stays quick for whoever works on it. */
export function decideHasherWorkers(load: HasherLoad): HasherDecision {
  const hardMaxWorkers = atLeastOne(load.maxWorkers);
  const currentWorkers = atLeastOne(load.currentWorkers);
  // Only low pressure returns a streak. Any other level falls back to 0, so the wait for more
  // threads starts over.
  const { target, lowPressureStreak = 0, ...verdict } = judge(load, hardMaxWorkers, currentWorkers);
  return {
    ...verdict,
    maxWorkers: target,
    targetWorkers: target,
    hardMaxWorkers,
    currentWorkers,
    lowPressureStreak,
    diskPressure: load.diskPressure,
    workerCostEstimate: load.workerCostEstimate,
  };
}

export function atLeastOne(count: number): number {
  // Rounds down, but not below one: 2.9 becomes 2 and 0 becomes 1, so hashing never comes to a
  // standstill.
  return Math.max(1, Math.floor(count));
}

/**
 * The levels are tried from worst to mildest and the first match wins, so the reasons name only
 * what belongs to that level. Moving a check would let a milder answer hide a graver one.
 */
function judge(load: HasherLoad, hardMax: number, current: number): Verdict {
  const delayMs = load.eventLoopP95Ms ?? 0;
  const cpuPercent = load.systemCpuPercent;

  const critical = [
    delayMs >= limits.documentSyncHasherEventLoopDelayCriticalMs && 'event_loop_delay_critical',
    cpuPercent >= limits.documentSyncHasherSystemCpuCriticalPercent && 'system_cpu_critical',
  ].filter((reason) => reason !== false);
  if (critical.length > 0) {
    return { pressure: 'critical', decision: 'reduce_to_min_workers', reasons: critical, target: 1 };
  }

  const high = [
    delayMs >= limits.documentSyncHasherEventLoopDelayHighMs && 'event_loop_delay_high',
    cpuPercent >= limits.documentSyncHasherSystemCpuHighPercent && 'system_cpu_high',
  ].filter((reason) => reason !== false);
  if (high.length > 0) {
    // One thread goes per reading, 4 to 3 for instance. With 1 left the target stays 1, and the
    // decision says that nothing changes.
    const target = atLeastOne(current - 1);
    const decision = target < current ? 'decrease_workers' : 'keep_workers';
    return { pressure: 'high', decision, reasons: high, target };
  }

  if (cpuPercent >= limits.documentSyncHasherSystemCpuBalancedPercent) {
    // Nothing is added here, but a count above the hard limit is brought down to it.
    const target = Math.min(hardMax, current);
    return { pressure: 'balanced', decision: 'keep_workers', reasons: ['system_cpu_balanced'], target };
  }

  // This reading counts already, so with one required sample a streak of 0 is enough for an
  // increase.
  const lowPressureStreak = load.lowPressureStreak + 1;
  const obstacle = findObstacle(load, hardMax, current);
  const low = { pressure: 'low', reasons: obstacle ? [obstacle] : [], lowPressureStreak } as const;
  // The streak is kept although the way is blocked, so threads can be added as soon as the
  // obstacle is gone.
  if (obstacle) return { ...low, reasons: [obstacle], decision: 'block_increase', target: current };
  return lowPressureStreak >= limits.documentSyncHasherLowPressureRequiredSamples
    ? { ...low, reasons: [], decision: 'increase_workers', target: current + 1 }
    : { ...low, reasons: [], decision: 'keep_workers', target: current };
}

function findObstacle(load: HasherLoad, hardMax: number, current: number): string | undefined {
  if (current >= hardMax) return 'hard_max_workers_reached';
  const { cpuCoresPerWorker } = load.workerCostEstimate;
  // The expected share of the whole machine: 0.5 cores of 8 are 6.25 percent. Before any cost is
  // measured it is 0, and only the present load counts.
  const costPercent = ((cpuCoresPerWorker ?? 0) / load.logicalCpuCount) * 100;
  // Compared with the high mark, since reaching it would make the next reading take the new thread
  // away again.
  const isTooMuch = load.systemCpuPercent + costPercent >= limits.documentSyncHasherSystemCpuHighPercent;
  return isTooMuch ? 'estimated_next_cpu_high' : undefined;
}
