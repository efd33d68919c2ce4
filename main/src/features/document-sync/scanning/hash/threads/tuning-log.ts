const MAX_SAMPLES = 20;
const BITS_PER_MEGABIT = 1e6;

/** How a number of threads did until another one was set. */
export interface TuningSample {
  /** Counts on with every sample. */
  sequence: number;
  phase: 'resource_limit';
  decision: 'increase' | 'decrease';
  reason: 'limit_changed';
  workers: number;
  nextWorkers: number;
  windowDurationMs: number;
  filesCompleted: number;
  bytesHashed: number;
  throughputMbps: number;
  queuedJobs: number;
  activeJobs: number;
}

export class TuningLog {
  readonly samples: TuningSample[] = [];
  #sequence = 0;
  #startedAt = performance.now();
  #filesCompleted = 0;
  #bytesHashed = 0;

  countFile(bytes: number): void {
    this.#filesCompleted++;
    this.#bytesHashed += bytes;
  }

  add(change: Pick<TuningSample, 'workers' | 'nextWorkers' | 'queuedJobs' | 'activeJobs'>): void {
    const now = performance.now();
    const windowDurationMs = Math.round(now - this.#startedAt);
    const bits = this.#bytesHashed * 8;
    this.samples.push({
      sequence: ++this.#sequence,
      phase: 'resource_limit',
      decision: change.nextWorkers > change.workers ? 'increase' : 'decrease',
      reason: 'limit_changed',
      ...change,
      windowDurationMs,
      filesCompleted: this.#filesCompleted,
      bytesHashed: this.#bytesHashed,
      throughputMbps:
        windowDurationMs > 0 ? Math.round(bits / BITS_PER_MEGABIT / (windowDurationMs / 1000)) : 0,
    });
    if (this.samples.length > MAX_SAMPLES) this.samples.shift();
    this.#startedAt = now;
    this.#filesCompleted = 0;
    this.#bytesHashed = 0;
  }
}
