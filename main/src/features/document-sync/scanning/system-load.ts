import { cpus } from 'node:os';
import { roundTo } from '../log/values.ts';

/** Sums over all logical processors, in milliseconds since boot. */
export interface CpuTimes {
  idle: number;
  total: number;
  count: number;
}

export function readCpuTimes(): CpuTimes {
  const processors = cpus();
  let idle = 0;
  let total = 0;
  for (const { times } of processors) {
    idle += times.idle;
    total += times.user + times.nice + times.sys + times.idle + times.irq;
  }
  return { idle, total, count: processors.length };
}

/** CPU load of the machine between two readings, from 0 to 1. */
export function busyRatioBetween(before: CpuTimes, after: CpuTimes): number {
  const total = after.total - before.total;
  return total > 0 ? toRatio((total - (after.idle - before.idle)) / total) : 0;
}

/** CPU time of this process between two readings, in milliseconds. */
export function processCpuMsBetween(before: NodeJS.CpuUsage, after: NodeJS.CpuUsage): number {
  return (after.user - before.user + after.system - before.system) / 1000;
}

/** Clamped to 0 to 1, with four decimals. */
export function toRatio(value: number): number {
  return Math.min(1, Math.max(0, roundTo(value, 4)));
}

export function toPercent(ratio: number): number {
  return roundTo(ratio * 100);
}
