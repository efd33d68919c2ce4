import { availableParallelism, cpus, freemem, totalmem } from 'node:os';
import { toOrderedCounts } from '../../../../../core/diagnostics/counts.ts';
import type { ProcessIo } from './disk-io.ts';

/** The machine that hashes. */
export function describeSystem(processIo: ProcessIo | undefined) {
  const processors = cpus();
  return {
    platform: process.platform,
    arch: process.arch,
    nodeVersion: process.versions.node,
    electronVersion: process.versions.electron ?? null,
    cpu: {
      logicalCpuCount: processors.length,
      availableParallelism: availableParallelism(),
      modelCounts: toOrderedCounts(processors.map(({ model }) => model || 'unknown')),
    },
    memory: { totalBytes: totalmem(), freeBytesAtProfile: freemem() },
    diskIo: {
      maxThroughputBytesPerSecond: null,
      maxThroughputSupported: false,
      pressureSource: 'process_io_proxy',
      processCounter: {
        byteCountersSupported: processIo?.byteCountersSupported ?? false,
        operationCountersSupported: processIo?.operationCountersSupported ?? false,
      },
      reason: 'disk_io_max_requires_storage_benchmark_or_system_disk_pressure_counter',
    },
  };
}
