/*
 * Follows files through the hasher pool and adjusts its thread limit from what the machine shows
 * meanwhile. A file passes begin and then either finish or fail; the first one in hand starts a
 * busy period with a timer, and the last one ends it. Each snapshot reads the watch, decides on
 * the threads, applies that to the pool and logs it. Short figures are kept in a Window per
 * snapshot, long ones in a BusyPeriod.
 */
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { docSyncLog } from '../../../log/doc-sync-log.ts';
import { Durations } from '../../../log/durations.ts';
import { roundTo } from '../../../log/values.ts';
import type { HashResult, NativeHasherPool } from '../threads/hasher-pool.ts';
import { BusyPeriod, type HashOutcome } from './busy-period.ts';
import { atLeastOne, decideHasherWorkers, type HasherDecision } from './decide-workers.ts';
import { diskPressureOf } from './disk-io.ts';
import { MachineWatch } from './machine-watch.ts';
import { describeSystem } from './system-profile.ts';
import { WorkerCost } from './worker-cost.ts';

export type MonitoredPool = Pick<NativeHasherPool, 'getMetrics' | 'setResourceMaxWorkers'>;

export interface HashJobToken {
  readonly filePath: string;
  readonly sizeBytes: number;
  /**
   * Needed by fail alone, as a result brings its own times.
   */
  readonly start: number;
}

const log = docSyncLog('hash', 'file-hasher');

/**
 * Watches the machine while files are hashed, and gives the threads more or less room. It does so only
 * while its findings are logged.
 */
export class HasherRuntimeMonitor {
  readonly #pool: MonitoredPool;
  readonly #workerCost = new WorkerCost();
  /**
   * Set only while files are in hand. Period, watch and timer live and end together.
   */
  #busy: { period: BusyPeriod; watch: MachineWatch; timer: NodeJS.Timeout } | undefined;
  #window = new Window();
  #inFlight = 0;
  /**
   * Belongs to the monitor and not to the busy period, so a streak carries over a pause in
   * hashing.
   */
  #lowPressureStreak = 0;
  /**
   * The highest sequence number already logged.
   */
  #lastTuningSample = 0;
  #hasDescribedSystem = false;

  constructor(pool: MonitoredPool) {
    this.#pool = pool;
  }

  /** To be called for every file before the threads get it. */
  begin(filePath: string, sizeBytes: number): HashJobToken {
    const token = { filePath, sizeBytes, start: performance.now() };
    // The caller gets its token either way, so it can call finish or fail without knowing whether
    // anything is logged.
    if (!isWatching()) return token;
    this.#inFlight++;
    this.#window.submitted++;
    // Creates the period for the first file only; later files join the one that runs.
    this.#busy ??= this.#startBusyPeriod();
    this.#busy.period.begin(filePath, sizeBytes);
    return token;
  }

  finish(token: HashJobToken, result: HashResult): void {
    const { totalDurationMs, queueWaitMs, computeDurationMs } = result;
    this.#end(token, {
      totalMs: roundTo(totalDurationMs),
      queueMs: roundTo(queueWaitMs),
      computeMs: roundTo(computeDurationMs),
      result,
    });
  }

  fail(token: HashJobToken, error: unknown): void {
    // Without a result nobody knows how long the file queued, so the whole time since begin counts
    // as computing.
    const elapsedMs = roundTo(performance.now() - token.start);
    this.#end(token, { totalMs: elapsedMs, queueMs: 0, computeMs: elapsedMs, error });
  }

  #end({ filePath, sizeBytes }: HashJobToken, outcome: Omit<HashOutcome, 'filePath' | 'sizeBytes'>): void {
    // A file that began while nothing was logged may find no busy period here and is left out.
    if (!this.#busy || !isWatching()) return;
    this.#inFlight = Math.max(0, this.#inFlight - 1);
    this.#window.end(sizeBytes, outcome);
    this.#busy.period.end({ filePath, sizeBytes, ...outcome });
    // Comes last, so that the closing snapshot and summary include this file.
    if (this.#inFlight === 0) this.#endBusyPeriod();
  }

  #startBusyPeriod() {
    const { processIo } = this.#pool.getMetrics();
    if (!this.#hasDescribedSystem) {
      // The machine is described once per monitor, however many busy periods follow.
      this.#hasDescribedSystem = true;
      const payload = { ...describeSystem(processIo), native: this.#describePool() };
      log.info('hash_system_profile', payload);
    }
    // The timer doesn't keep the process alive if files are still being hashed at exit.
    const timer = setInterval(
      () => this.#takeSnapshot('interval'),
      diagnosticsRuntimeLimits.documentSyncHasherSnapshotIntervalMs,
    ).unref();
    // The watch gets a function, not a value, because it needs fresh counters from the pool at
    // each reading.
    return {
      period: new BusyPeriod(),
      watch: new MachineWatch(() => this.#pool.getMetrics().processIo),
      timer,
    };
  }

  #endBusyPeriod(): void {
    // Must run before #busy is cleared, as the snapshot reads the watch in it and returns early
    // without one.
    this.#takeSnapshot('idle');
    const payload = { ...this.#busy?.period.summarize(), native: this.#describePool() };
    log.info('hash_batch_finished', payload);
    // A timer left running would take snapshots into the next period, next to that period's own.
    clearInterval(this.#busy?.timer);
    this.#busy?.watch.stop();
    this.#busy = undefined;
  }

  #takeSnapshot(reason: 'interval' | 'idle'): void {
    if (!this.#busy || (this.#window.submitted === 0 && this.#inFlight === 0)) return;
    // Reading moves the watch on to a new window, so this happens once per snapshot and the values
    // are shared from here.
    const { windowMs, cpu, io, loopP95Ms } = this.#busy.watch.read();
    const { maxWorkers, currentWorkers } = this.#pool.getMetrics();
    // Comes before the decision, so that the estimate already knows what the last change of
    // threads has cost.
    this.#workerCost.observe(atLeastOne(currentWorkers), cpu.processCores);
    const decision = decideHasherWorkers({
      maxWorkers,
      currentWorkers,
      eventLoopP95Ms: loopP95Ms,
      systemCpuPercent: cpu.systemPct,
      logicalCpuCount: cpu.logical,
      diskPressure: diskPressureOf(io),
      workerCostEstimate: this.#workerCost.estimate,
      lowPressureStreak: this.#lowPressureStreak,
    });
    // Comes before the snapshot is logged, so the pool is described with the new limit in place.
    this.#apply(decision, cpu.processCores);
    this.#logTuning();
    log.info('hash_runtime_snapshot', {
      reason,
      windowMs,
      inFlight: this.#inFlight,
      ...this.#window.summarize(),
      cpu,
      io,
      limit: describeDecision(decision),
      loopP95Ms,
      native: this.#describePool(),
    });
    // Replaced only after its figures are logged; the totals of the busy period go on.
    this.#window = new Window();
  }

  #apply(decision: HasherDecision, processCores: number): void {
    const { currentWorkers, targetWorkers } = decision;
    // Kept for the next snapshot, since the decision itself remembers nothing.
    this.#lowPressureStreak = decision.lowPressureStreak;
    this.#pool.setResourceMaxWorkers(targetWorkers);
    // The cores in use now are the base for the cost of the change: from 2 threads at 1 core to 3
    // at 2 cores, the new one costs 1. Without a change there is nothing to learn.
    if (targetWorkers !== currentWorkers) {
      this.#workerCost.expectChange(currentWorkers, targetWorkers, processCores);
    }
  }

  #logTuning(): void {
    for (const sample of this.#pool.getMetrics().tuningSamples) {
      // The pool can hand out samples that were logged before, and the number sorts them out. This
      // relies on ascending order: a lower number after a higher one would be skipped.
      if (sample.sequence <= this.#lastTuningSample) continue;
      this.#lastTuningSample = sample.sequence;
      log.info('hash_worker_tuning_sample', {
        seq: sample.sequence,
        phase: sample.phase,
        decision: sample.decision,
        reason: sample.reason,
        workers: sample.workers,
        next: sample.nextWorkers,
        windowMs: sample.windowDurationMs,
        files: sample.filesCompleted,
        bytes: sample.bytesHashed,
        throughputMbps: sample.throughputMbps,
        queued: sample.queuedJobs,
        active: sample.activeJobs,
      });
    }
  }

  #describePool() {
    // Disk counters and tuning samples are dropped here because they are logged in forms of their
    // own.
    const { processIo: _processIo, tuningSamples: _tuningSamples, ...metrics } = this.#pool.getMetrics();
    return metrics;
  }
}

/**
 * One event stands for all: if the snapshot isn't logged, neither counting nor steering takes
 * place.
 */
function isWatching(): boolean {
  return log.isEnabled('hash_runtime_snapshot');
}

/**
 * Leaves out maxWorkers, which equals the target.
 */
function describeDecision(decision: HasherDecision) {
  return {
    pressure: decision.pressure,
    decision: decision.decision,
    current: decision.currentWorkers,
    target: decision.targetWorkers,
    hardMax: decision.hardMaxWorkers,
    reasons: decision.reasons,
    lowStreak: decision.lowPressureStreak,
    disk: decision.diskPressure,
    cost: decision.workerCostEstimate,
  };
}

/** What happened since the last snapshot. */
class Window {
  /**
   * Counted by the monitor directly, as a file has no outcome yet when it is handed over.
   */
  submitted = 0;
  #completed = 0;
  #failed = 0;
  #bytes = 0;
  readonly #durations = new Durations();

  /**
   * Failed files add their time but not their bytes.
   */
  end(sizeBytes: number, { totalMs, result }: Pick<HashOutcome, 'totalMs' | 'result'>): void {
    this.#durations.add(totalMs);
    if (result?.kind === 'Ok') {
      this.#completed++;
      this.#bytes += sizeBytes;
    } else this.#failed++;
  }

  summarize() {
    // A file may be submitted in one window and end in a later one, so completed and failed
    // together can exceed submitted.
    return {
      submitted: this.submitted,
      completed: this.#completed,
      failed: this.#failed,
      bytes: this.#bytes,
      avgMs: this.#durations.average(this.#completed + this.#failed),
      maxMs: this.#durations.longest,
    };
  }
}
