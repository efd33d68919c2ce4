import { availableParallelism } from 'node:os';
import { Worker } from 'node:worker_threads';
import type { FileHash, FileToHash } from './hash-file.ts';
import type { HashWorkerData, TimedFileHash } from './hash-worker.ts';
import { TuningLog } from './tuning-log.ts';

export type HashResult = (FileHash | { kind: 'Withdrawn'; message: string }) & {
  totalDurationMs: number;
  queueWaitMs: number;
  computeDurationMs: number;
};

/** Called once for every file: with an error when the thread that had it ended, else with the result. */
export type HashCallback = (error: Error | undefined, result?: HashResult) => void;

interface Job {
  file: FileToHash;
  callback: HashCallback;
  queuedAt: number;
}

const MAX_BATCH_FILES = 128;
const MAX_BATCH_BYTES = 4 * 1024 * 1024;
/** Batches that a thread holds, so that it need not wait for the next one. */
const MAX_BATCHES = 2;
const IDLE_TIME_MS = 10_000;

/** Hashes files in a few threads. Files start in the order in which they came. */
export class NativeHasherPool {
  readonly #workerData: HashWorkerData;
  readonly #maxWorkers: number;
  readonly #threads = new Set<HashThread>();
  readonly #queue: Job[] = [];
  readonly #tuningLog = new TuningLog();
  #currentWorkers: number;
  #isDistributing = false;

  constructor({ hashMode, maxWorkers = availableParallelism() }: { hashMode: string; maxWorkers?: number }) {
    this.#workerData = { algorithm: hashMode };
    this.#maxWorkers = maxWorkers;
    // Leaves the machine to people until it shows that it has room for more.
    this.#currentWorkers = Math.ceil(maxWorkers / 2);
  }

  /** The file's size and time are those that its hash is asked for. Answers how to take the question back. */
  computeHash(path: string, size: number, mtimeMs: number, callback: HashCallback): () => void {
    const job = { file: { path, size, mtimeMs }, callback, queuedAt: performance.now() };
    this.#queue.push(job);
    this.#distributeSoon();
    return () => this.#withdraw(job);
  }

  getMetrics() {
    const { fsRead, fsWrite } = process.resourceUsage();
    return {
      maxWorkers: this.#maxWorkers,
      currentWorkers: this.#currentWorkers,
      startedWorkers: this.#threads.size,
      ...this.#jobCounts(),
      tuningSamples: this.#tuningLog.samples,
      processIo: {
        byteCountersSupported: false,
        operationCountersSupported: true,
        readOperationCountTotal: fsRead,
        writeOperationCountTotal: fsWrite,
      },
    };
  }

  setResourceMaxWorkers(count: number): void {
    const workers = this.#currentWorkers;
    const nextWorkers = Math.max(1, Math.min(Math.floor(count), this.#maxWorkers));
    if (nextWorkers === workers) return;
    this.#tuningLog.add({ workers, nextWorkers, ...this.#jobCounts() });
    this.#currentWorkers = nextWorkers;
    this.#distributeSoon();
  }

  async close(): Promise<void> {
    for (const job of this.#queue.splice(0)) withdraw(job);
    await Promise.all([...this.#threads].map((thread) => thread.end()));
  }

  #jobCounts() {
    const activeJobs = this.#threads.values().reduce((sum, thread) => sum + thread.jobCount, 0);
    return { queuedJobs: this.#queue.length, activeJobs };
  }

  #withdraw(job: Job): void {
    const index = this.#queue.indexOf(job);
    if (index < 0) return;
    this.#queue.splice(index, 1);
    withdraw(job);
  }

  /** Files come in crowds, and only a crowd makes full batches. */
  #distributeSoon(): void {
    if (this.#isDistributing) return;
    this.#isDistributing = true;
    setImmediate(() => {
      this.#isDistributing = false;
      this.#distribute();
    });
  }

  #distribute(): void {
    while (this.#queue.length > 0) {
      const thread = this.#findFreeThread();
      if (!thread) return;
      thread.hash(this.#takeBatch());
    }
  }

  #findFreeThread(): HashThread | undefined {
    const threads = [...this.#threads].slice(0, this.#currentWorkers);
    const idleThread = threads.find((thread) => thread.jobCount === 0);
    if (idleThread) return idleThread;
    if (threads.length < this.#currentWorkers) return this.#startThread();
    return threads.find((thread) => thread.canTakeMore);
  }

  #startThread(): HashThread {
    const thread = new HashThread(this.#workerData, {
      onHash: ({ size }) => this.#tuningLog.countFile(size),
      onFree: () => this.#distribute(),
      onEnd: () => {
        this.#threads.delete(thread);
        this.#distributeSoon();
      },
    });
    this.#threads.add(thread);
    return thread;
  }

  /** A message costs more than a small file, yet a crowd of slow files has to reach all threads. */
  #takeBatch(): Job[] {
    const { queuedJobs, activeJobs } = this.#jobCounts();
    const share = Math.ceil((queuedJobs + activeJobs) / (this.#currentWorkers * MAX_BATCHES));
    const maxCount = Math.min(share, MAX_BATCH_FILES);
    let bytes = 0;
    let count = 0;
    for (const { file } of this.#queue) {
      bytes += file.size;
      if (count === maxCount || (count > 0 && bytes > MAX_BATCH_BYTES)) break;
      count++;
    }
    return this.#queue.splice(0, count);
  }
}

interface HashThreadEvents {
  onHash: (file: FileToHash) => void;
  /** It can take more files. */
  onFree: () => void;
  /** It takes no more files, and is about to answer for those that it has. */
  onEnd: () => void;
}

class HashThread {
  readonly #worker: Worker;
  readonly #events: HashThreadEvents;
  readonly #batches: Job[][] = [];
  #idleTimer: NodeJS.Timeout | undefined;

  constructor(workerData: HashWorkerData, events: HashThreadEvents) {
    this.#events = events;
    this.#worker = new Worker(new URL('./hash-worker.ts', import.meta.url), { workerData });
    let failure: Error | undefined;
    this.#worker
      .on('message', (hashes: TimedFileHash[]) => this.#answer(hashes))
      .on('error', (error: Error) => {
        failure = error;
      })
      .on('exit', (exitCode) => {
        events.onEnd();
        const error = failure ?? new Error(`The hashing thread ended (${exitCode})`);
        for (const { callback } of this.#batches.splice(0).flat()) callback(error);
      });
  }

  get jobCount(): number {
    return this.#batches.reduce((sum, batch) => sum + batch.length, 0);
  }

  /** Nothing waits behind a large file, which another thread may be free for sooner. */
  get canTakeMore(): boolean {
    return (
      this.#batches.length < MAX_BATCHES &&
      this.#batches.flat().every(({ file }) => file.size <= MAX_BATCH_BYTES)
    );
  }

  hash(batch: Job[]): void {
    clearTimeout(this.#idleTimer);
    this.#worker.ref();
    this.#batches.push(batch);
    this.#worker.postMessage(batch.map(({ file }) => file));
  }

  async end(): Promise<void> {
    clearTimeout(this.#idleTimer);
    this.#events.onEnd();
    await this.#worker.terminate();
  }

  #answer(hashes: readonly TimedFileHash[]): void {
    const batch = this.#batches.shift() ?? [];
    this.#events.onFree();
    if (this.#batches.length === 0) {
      this.#worker.unref();
      this.#idleTimer = setTimeout(() => this.end(), IDLE_TIME_MS).unref();
    }
    const now = performance.now();
    for (const [index, { file, callback, queuedAt }] of batch.entries()) {
      const hash = hashes[index] as TimedFileHash;
      if (hash.kind === 'Ok') this.#events.onHash(file);
      const totalDurationMs = now - queuedAt;
      const queueWaitMs = Math.max(0, totalDurationMs - hash.computeDurationMs);
      callback(undefined, { ...hash, totalDurationMs, queueWaitMs });
    }
  }
}

function withdraw({ callback, queuedAt }: Job): void {
  const waitedMs = performance.now() - queuedAt;
  callback(undefined, {
    kind: 'Withdrawn',
    message: 'Nobody waits for this hash any more',
    totalDurationMs: waitedMs,
    queueWaitMs: waitedMs,
    computeDurationMs: 0,
  });
}
