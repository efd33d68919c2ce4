/*
 * Collects samples at the start, at a fixed interval and at the end, and hands them over for a
 * summary.
 */
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { takeResourceSample } from './resource-sample.ts';
import { type ScanResources, summarizeResources } from './resource-summary.ts';

export interface ScanResourceSampler {
  stop(): void;
  finish(durationMs: number): ScanResources;
}

/** Watches what a scan costs the process and the machine. */
export function startScanResourceSampler(): ScanResourceSampler {
  const samples = [takeResourceSample()];
  // Unreferenced, so that a sampler nobody stopped does not keep the process running.
  const timer = setInterval(
    () => samples.push(takeResourceSample()),
    diagnosticsRuntimeLimits.documentSyncScanResourceSampleIntervalMs,
  ).unref();
  const stop = () => clearInterval(timer);
  return {
    stop,
    finish(durationMs) {
      stop();
      // Even a scan shorter than one interval thus has the two samples that the summary needs.
      samples.push(takeResourceSample());
      return summarizeResources(samples, durationMs);
    },
  };
}
