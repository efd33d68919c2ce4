import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { roundTo } from '../../../log/values.ts';

const { documentSyncHasherWorkerCostEstimateAlpha: NEW_SAMPLE_WEIGHT } = diagnosticsRuntimeLimits;

export interface WorkerCostEstimate {
  sampleCount: number;
  /** How much processor time one more thread takes; null until that was seen. */
  cpuCoresPerWorker: number | null;
}

/** Learns from every change of the number of threads what one of them costs. */
export class WorkerCost {
  #estimate: WorkerCostEstimate = { sampleCount: 0, cpuCoresPerWorker: null };
  #change: { from: number; to: number; coresBefore: number } | undefined;

  get estimate(): WorkerCostEstimate {
    return this.#estimate;
  }

  expectChange(from: number, to: number, coresBefore: number): void {
    this.#change = { from, to, coresBefore };
  }

  /** Counts once the threads are as many as they should become. */
  observe(workers: number, cores: number): void {
    if (!this.#change || workers !== this.#change.to) return;
    const { from, coresBefore } = this.#change;
    this.#change = undefined;
    const coresPerWorker = roundTo((cores - coresBefore) / (workers - from || 1), 3);
    this.#estimate = {
      sampleCount: this.#estimate.sampleCount + 1,
      cpuCoresPerWorker: blend(this.#estimate.cpuCoresPerWorker, coresPerWorker),
    };
  }
}

function blend(estimate: number | null, sample: number): number | null {
  if (sample <= 0) return estimate;
  if (estimate === null) return sample;
  return roundTo(estimate * (1 - NEW_SAMPLE_WEIGHT) + sample * NEW_SAMPLE_WEIGHT, 3);
}
