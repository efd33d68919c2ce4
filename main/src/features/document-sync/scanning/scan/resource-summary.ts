/*
 * Turns a series of samples into averages, peaks and differences. Averages of CPU use compare the
 * first sample with the last, while peaks come from the steps between neighbouring samples. Memory
 * figures are instead computed over the samples themselves, so a short spike between two of them
 * goes unseen.
 */
import { roundTo } from '../../log/values.ts';
import { busyRatioBetween, processCpuMsBetween, toPercent, toRatio } from '../system-load.ts';
import type { ResourceSample } from './resource-sample.ts';

export type ScanResources = ReturnType<typeof summarizeResources>;

/** What the samples of a scan say, in the order in which they were taken; there are at least two. */
export function summarizeResources(samples: readonly ResourceSample[], durationMs: number) {
  const first = samples[0] as ResourceSample;
  const last = samples.at(-1) as ResourceSample;
  // Since slice(1) shifts the positions by one, samples[index] is the one just before `after`:
  // three samples make two steps.
  const steps = samples.slice(1).map((after, index) => ({ before: samples[index] as ResourceSample, after }));

  const logicalCpuCount = Math.max(1, last.cpuTimes.count);
  const cpuMs = processCpuMsBetween(first.cpuUsage, last.cpuUsage);
  // For example, 3000 ms of CPU time within 2000 ms are 1.5 cores, which on 8 logical CPUs is a
  // share of 0.1875.
  const averageCores = durationMs > 0 ? cpuMs / durationMs : 0;
  const peakCores = Math.max(0, ...steps.map(coresUsed));
  const capacityAverageRatio = toRatio(averageCores / logicalCpuCount);
  const capacityPeakRatio = toRatio(peakCores / logicalCpuCount);
  const busyAverageRatio = busyRatioBetween(first.cpuTimes, last.cpuTimes);
  // Needs at least one step, as Math.max without arguments returns -Infinity.
  const busyPeakRatio = Math.max(
    ...steps.map(({ before, after }) => busyRatioBetween(before.cpuTimes, after.cpuTimes)),
  );

  const processMemory = samples.map((sample) => sample.processMemory);
  // The system's peak is one whole sample, the one with the most used bytes, so its fields belong
  // together. The peak of the process is taken per field and may mix several samples.
  const systemMemory = samples.map((sample) => sample.systemMemory);
  return {
    logicalCpuCount,
    processCpuDeltaMs: roundTo(cpuMs),
    processCpuAverageCores: roundTo(averageCores, 2),
    processCpuPeakCores: peakCores,
    processCpuCapacityAverageRatio: capacityAverageRatio,
    processCpuCapacityPeakRatio: capacityPeakRatio,
    systemCpuBusyAverageRatio: busyAverageRatio,
    systemCpuBusyPeakRatio: busyPeakRatio,
    processCpuCapacityAveragePercent: toPercent(capacityAverageRatio),
    processCpuCapacityPeakPercent: toPercent(capacityPeakRatio),
    systemCpuBusyAveragePercent: toPercent(busyAverageRatio),
    systemCpuBusyPeakPercent: toPercent(busyPeakRatio),

    processMemoryBefore: first.processMemory,
    processMemoryAfter: last.processMemory,
    processMemoryDelta: combine(
      [last.processMemory, first.processMemory],
      ([after = 0, before = 0]) => after - before,
    ),
    processMemoryAverage: combine(processMemory, (values) => Math.round(average(values))),
    processMemoryPeak: combine(processMemory, (values) => Math.max(...values)),
    processMemorySampleCount: processMemory.length,

    systemMemoryBefore: first.systemMemory,
    systemMemoryAfter: last.systemMemory,
    systemMemoryAverage: combine(systemMemory, (values, field) =>
      roundTo(average(values), decimalsOf(field)),
    ),
    systemMemoryPeak: systemMemory.reduce((peak, sample) =>
      sample.usedBytes > peak.usedBytes ? sample : peak,
    ),
    systemMemorySampleCount: systemMemory.length,
  };
}

function coresUsed({ before, after }: { before: ResourceSample; after: ResourceSample }): number {
  const elapsedMs = after.takenAt - before.takenAt;
  // Two samples with the same time would otherwise divide by zero.
  return elapsedMs > 0 ? roundTo(processCpuMsBetween(before.cpuUsage, after.cpuUsage) / elapsedMs, 2) : 0;
}

function decimalsOf(field: string): number {
  // Averages keep the precision that the samples have for the ratio; byte counts become whole
  // numbers.
  if (field === 'usedRatio') return 4;
  return field === 'usedPercent' ? 1 : 0;
}

/** One record out of many, field by field. */
function combine<Field extends string>(
  records: readonly Record<Field, number>[],
  toValue: (values: number[], field: Field) => number,
): Record<Field, number> {
  // The first record decides on the fields, so the others must have the same ones; no records give
  // an empty result.
  const fields = Object.keys(records[0] ?? {}) as Field[];
  return Object.fromEntries(
    fields.map((field) => [
      field,
      toValue(
        records.map((record) => record[field]),
        field,
      ),
    ]),
  ) as Record<Field, number>;
}

function average(values: readonly number[]): number {
  // Yields NaN for an empty list, so callers pass at least one value.
  return values.reduce((sum, value) => sum + value, 0) / values.length;
}
