import { cpus } from 'node:os';
import { roundTo } from './values.ts';

/** Of all logical processors together, in milliseconds since the system's start. */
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

/** How busy the machine was between two readings, from 0 to 1. */
export function busyRatioBetween(before: CpuTimes, after: CpuTimes): number {
  const total = after.total - before.total;
  return total > 0 ? toRatio((total - (after.idle - before.idle)) / total) : 0;
}

/** What the process used between two readings, in milliseconds. */
export function processCpuMsBetween(before: NodeJS.CpuUsage, after: NodeJS.CpuUsage): number {
  return (after.user - before.user + after.system - before.system) / 1000;
}

/** Four decimals, within 0 and 1. */
export function toRatio(value: number): number {
  return Math.min(1, Math.max(0, roundTo(value, 4)));
}

export function toPercent(ratio: number): number {
  return roundTo(ratio * 100);
}
