/*
 * Measures the load of processors, process, disk traffic and event loop between two calls of read.
 * Each call compares fresh counters with those kept from the last one and then keeps the fresh
 * ones, so a watch must have one reader only: a second would shorten the windows of the first. The
 * delay monitor runs from construction until stop is called.
 */
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { roundTo } from '../../../log/values.ts';
import {
  busyRatioBetween,
  processCpuMsBetween,
  readCpuTimes,
  toPercent,
  toRatio,
} from '../../system-load.ts';
import { measureDiskIo, type ProcessIo } from './disk-io.ts';

/** Every measured delay holds this time too. */
const LOOP_DELAY_RESOLUTION_MS = 20;
const NANOSECONDS_PER_MS = 1e6;

/** How busy machine and main thread are; each reading covers the time since the one before. */
export class MachineWatch {
  readonly #readProcessIo: () => ProcessIo;
  readonly #loopDelay = monitorEventLoopDelay({ resolution: LOOP_DELAY_RESOLUTION_MS });
  /**
   * Set at construction along with the counters below, so that the first reading has something to
   * compare with.
   */
  #readAt = performance.now();
  #cpuUsage = process.cpuUsage();
  #cpuTimes = readCpuTimes();
  #processIo: ProcessIo;

  constructor(readProcessIo: () => ProcessIo) {
    this.#readProcessIo = readProcessIo;
    this.#processIo = readProcessIo();
    this.#loopDelay.enable();
  }

  read() {
    const now = performance.now();
    const windowMs = roundTo(now - this.#readAt);
    this.#readAt = now;

    const cpuUsage = process.cpuUsage();
    const processMs = roundTo(processCpuMsBetween(this.#cpuUsage, cpuUsage));
    this.#cpuUsage = cpuUsage;
    const cpuTimes = readCpuTimes();
    const systemRatio = busyRatioBetween(this.#cpuTimes, cpuTimes);
    this.#cpuTimes = cpuTimes;
    const logical = Math.max(1, cpuTimes.count);
    // Processor time over elapsed time: 1500 ms within 1000 ms are 1.5 cores, or 0.1875 of a
    // machine with 8.
    const processCores = windowMs > 0 ? roundTo(processMs / windowMs, 2) : 0;

    const loopP95Ms = roundTo(this.#loopDelay.percentile(95) / NANOSECONDS_PER_MS, 2);
    // Must follow the percentile; otherwise the next reading would still contain the delays of
    // this window.
    this.#loopDelay.reset();

    const processIo = this.#readProcessIo();
    const io = measureDiskIo(this.#processIo, processIo, windowMs);
    this.#processIo = processIo;
    return {
      windowMs,
      cpu: {
        logical,
        processMs,
        processCores,
        processPct: toPercent(toRatio(processCores / logical)),
        systemPct: toPercent(systemRatio),
      },
      io,
      loopP95Ms,
    };
  }

  stop(): void {
    this.#loopDelay.disable();
  }
}
