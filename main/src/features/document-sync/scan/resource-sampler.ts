import { freemem, totalmem } from 'node:os';
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { readCpuTimes } from '../diagnostics/system-load.ts';
import { roundTo } from '../diagnostics/values.ts';
import { type ScanResources, summarizeResources } from './resource-summary.ts';

export interface ScanResourceSampler {
  stop(): void;
  finish(durationMs: number): ScanResources;
}

export type ResourceSample = ReturnType<typeof takeSample>;

/** Watches what a scan costs the process and the machine. */
export function startScanResourceSampler(): ScanResourceSampler {
  const samples = [takeSample()];
  const timer = setInterval(
    () => samples.push(takeSample()),
    diagnosticsRuntimeLimits.documentSyncScanResourceSampleIntervalMs,
  ).unref();
  const stop = () => clearInterval(timer);
  return {
    stop,
    finish(durationMs) {
      stop();
      samples.push(takeSample());
      return summarizeResources(samples, durationMs);
    },
  };
}

function takeSample() {
  const { rss, heapUsed, external } = process.memoryUsage();
  const totalBytes = totalmem();
  const freeBytes = freemem();
  const usedBytes = Math.max(0, totalBytes - freeBytes);
  const usedRatio = totalBytes === 0 ? 0 : roundTo(usedBytes / totalBytes, 4);
  return {
    takenAt: performance.now(),
    cpuUsage: process.cpuUsage(),
    cpuTimes: readCpuTimes(),
    processMemory: { rssBytes: rss, heapUsedBytes: heapUsed, externalBytes: external },
    systemMemory: { totalBytes, freeBytes, usedBytes, usedRatio, usedPercent: roundTo(usedRatio * 100) },
  };
}
