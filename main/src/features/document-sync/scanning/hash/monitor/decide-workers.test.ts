/*
 * Checks the decision about hashing threads against a table of loads, and the cost estimate that
 * feeds it with a short run of readings. Each row changes only some fields of a quiet machine, so
 * it shows what that change alone brings about.
 */
import { expect, test } from 'vitest';
import { decideHasherWorkers, type HasherLoad } from './decide-workers.ts';
import { WorkerCost } from './worker-cost.ts';

/**
 * Half a core of 8 is 6.25 percent, which is what one more thread is expected to add.
 */
const idle: HasherLoad = {
  maxWorkers: 8,
  currentWorkers: 4,
  eventLoopP95Ms: 21,
  systemCpuPercent: 10,
  logicalCpuCount: 8,
  diskPressure: { source: 'process_io_proxy', supported: false, readBps: null, writeBps: null },
  workerCostEstimate: { sampleCount: 1, cpuCoresPerWorker: 0.5 },
  lowPressureStreak: 0,
};

// At 84 percent the expected 6.25 lead to 90.25 and block the increase; with no cost measured, the
// same 84 let it pass.
test.each<[Partial<HasherLoad>, string, number, string[]]>([
  [{}, 'increase_workers', 5, []],
  [{ eventLoopP95Ms: 150 }, 'reduce_to_min_workers', 1, ['event_loop_delay_critical']],
  [{ systemCpuPercent: 95, eventLoopP95Ms: 75 }, 'reduce_to_min_workers', 1, ['system_cpu_critical']],
  [{ systemCpuPercent: 92 }, 'decrease_workers', 3, ['system_cpu_high']],
  [{ systemCpuPercent: 92, currentWorkers: 1 }, 'keep_workers', 1, ['system_cpu_high']],
  [{ systemCpuPercent: 87 }, 'keep_workers', 4, ['system_cpu_balanced']],
  [{ currentWorkers: 8 }, 'block_increase', 8, ['hard_max_workers_reached']],
  [{ systemCpuPercent: 84 }, 'block_increase', 4, ['estimated_next_cpu_high']],
  [
    { systemCpuPercent: 84, workerCostEstimate: { sampleCount: 0, cpuCoresPerWorker: null } },
    'increase_workers',
    5,
    [],
  ],
])('under %j: %s to %d', (load, decision, targetWorkers, reasons) => {
  expect(decideHasherWorkers({ ...idle, ...load })).toMatchObject({ decision, targetWorkers, reasons });
});

test('a thread costs what the processors did more since it came, once it is there', () => {
  const cost = new WorkerCost();
  cost.expectChange(2, 3, 1);
  // From 2 to 3 threads at 1 core: the reading with 2 threads is ignored, and the one with 3 gives
  // (2 - 1) / 1 = 1.
  cost.observe(2, 5);
  expect(cost.estimate.sampleCount).toBe(0);
  cost.observe(3, 2);
  expect(cost.estimate).toEqual({ sampleCount: 1, cpuCoresPerWorker: 1 });
  // Two threads fewer save 1 core, so 0.5 each; the estimate moves from 1 to 0.85, three tenths of
  // the way.
  cost.expectChange(3, 1, 2);
  cost.observe(1, 1);
  expect(cost.estimate).toEqual({ sampleCount: 2, cpuCoresPerWorker: 0.85 });
});
