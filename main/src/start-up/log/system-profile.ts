import { arch, availableParallelism, cpus, freemem, platform, release, totalmem } from 'node:os';

/** Hardware and system versions, logged at each start. */
export function collectSystemProfile() {
  const processors = cpus();
  return {
    platform: platform(),
    arch: arch(),
    osRelease: release(),
    runtimeVersion: process.version,
    shellVersion: process.versions.electron ?? null,
    cpu: {
      logicalCpuCount: processors.length,
      availableParallelism: availableParallelism(),
      modelCounts: countModels(processors.map(({ model }) => model)),
    },
    memory: { totalBytes: totalmem(), freeBytes: freemem() },
  };
}

function countModels(models: readonly string[]): Record<string, number> {
  const groups = Map.groupBy(models, (model) => model || 'unknown');
  return Object.fromEntries([...groups].map(([model, processors]) => [model, processors.length]));
}
