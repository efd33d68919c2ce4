/*
 * Reads the CPU and memory counters of one moment; the CPU counters keep growing, so they mean
 * something only as the difference between two samples.
 */
import { freemem, totalmem } from 'node:os';
import { roundTo } from '../../log/values.ts';
import { readCpuTimes } from '../system-load.ts';

export type ResourceSample = ReturnType<typeof takeResourceSample>;

/** What the process and the machine use right now. */
export function takeResourceSample() {
  const { rss, heapUsed, external } = process.memoryUsage();
  const totalBytes = totalmem();
  const freeBytes = freemem();
  const usedBytes = Math.max(0, totalBytes - freeBytes);
  // Without the check a total of zero would give NaN, which usedPercent would inherit from the
  // ratio.
  const usedRatio = totalBytes === 0 ? 0 : roundTo(usedBytes / totalBytes, 4);
  return {
    takenAt: performance.now(),
    cpuUsage: process.cpuUsage(),
    cpuTimes: readCpuTimes(),
    processMemory: { rssBytes: rss, heapUsedBytes: heapUsed, externalBytes: external },
    systemMemory: { totalBytes, freeBytes, usedBytes, usedRatio, usedPercent: roundTo(usedRatio * 100) },
  };
}
