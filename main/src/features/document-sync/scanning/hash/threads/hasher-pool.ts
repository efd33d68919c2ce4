import { availableParallelism } from 'node:os';
import { Worker } from 'node:worker_threads';
import { NotRespondingError, WorkerPool } from '../../../../../core/threads/worker-pool.ts';
import { untilDriveResponds } from '../../../../../core/user-files/user-files.ts';
import type { FileHash, FileToHash } from './hash-file.ts';
import type { FilesToHash, HashedFiles, TimedFileHash } from './hash-worker.ts';
import { TuningLog } from './tuning-log.ts';

export type HashResult = (FileHash | { kind: 'Withdrawn'; message: string }) & {
  totalDurationMs: number;
  queueWaitMs: number;
  computeDurationMs: number;
};

/** Called once for every file: with an error when the thread that had it came to nothing, else with the result. */
export type HashCallback = (error: Error | undefined, result?: HashResult) => void;

interface Job {
  file: FileToHash;
  callback: HashCallback;
  queuedAt: number;
}

/** The files of one folder, none of which waits for another folder's drive. */
interface Lane {
  folder: string;
  queue: Job[];
  threads: number;
  /** Those of them that wait for the drive. */
  waitingThreads: number;
}

const MAX_BATCH_FILES = 128;
const MAX_BATCH_BYTES = 4 * 1024 * 1024;
const IDLE_TIME_MS = 10_000;
/** After this time without data, a thread no longer counts against the limit. */
const STALL_MS = 2000;
/**
 * Limits the requests to a drive that does not respond, and the parallel downloads of a cloud folder, whose files are
 * downloaded by reading them.
 */
const MAX_THREADS_WHILE_WAITING = 2;
/** Downloading a large file may take that long. */
const PATIENCE_MS = 5 * 60_000;

/** Hashes files in a few threads. Those of a folder start in the order in which they came. */
export class NativeHasherPool {
  readonly #algorithm: string;
  readonly #maxWorkers: number;
  readonly #threads = new WorkerPool<FilesToHash, HashedFiles>({
    start: () => new Worker(new URL('./hash-worker.ts', import.meta.url)),
    idleTimeMs: IDLE_TIME_MS,
    toExitError: (exitCode) => new Error(`The hashing thread ended (${exitCode})`),
  });
  /** In the order in which they get threads; whoever got one goes to the end. */
  readonly #lanes = new Map<string, Lane>();
  /** The files of each thread that counts against the limit, which threads that wait for a drive don't. */
  readonly #working = new Set<readonly Job[]>();
  readonly #tuningLog = new TuningLog();
  #activeJobs = 0;
  #currentWorkers: number;
  #isDistributing = false;

  constructor({ hashMode, maxWorkers = availableParallelism() }: { hashMode: string; maxWorkers?: number }) {
    this.#algorithm = hashMode;
    this.#maxWorkers = maxWorkers;
    // Leaves the machine to people until it shows that it has room for more.
    this.#currentWorkers = Math.ceil(maxWorkers / 2);
  }

  /**
   * The file's size and time are those that its hash is asked for. Files of different folders don't wait for each
   * other's drives. Answers how to take the question back.
   */
  computeHash(path: string, size: number, mtimeMs: number, callback: HashCallback, folder = ''): () => void {
    const job = { file: { path, size, mtimeMs }, callback, queuedAt: performance.now() };
    const lane = this.#lanes.get(folder) ?? { folder, queue: [], threads: 0, waitingThreads: 0 };
    this.#lanes.set(folder, lane);
    lane.queue.push(job);
    this.#distributeSoon();
    return () => {
      const index = lane.queue.indexOf(job);
      if (index >= 0) withdraw(lane.queue.splice(index, 1));
    };
  }

  getMetrics() {
    const { fsRead, fsWrite } = process.resourceUsage();
    return {
      maxWorkers: this.#maxWorkers,
      currentWorkers: this.#currentWorkers,
      startedWorkers: this.#threads.count,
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

  close(): void {
    for (const { queue } of this.#lanes.values()) withdraw(queue.splice(0));
    this.#threads.close();
  }

  #jobCounts() {
    const queuedJobs = this.#lanes.values().reduce((sum, { queue }) => sum + queue.length, 0);
    return { queuedJobs, activeJobs: this.#activeJobs };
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
    while (this.#working.size < this.#currentWorkers) {
      const lane = this.#nextLane();
      if (!lane) return;
      this.#lanes.delete(lane.folder);
      this.#lanes.set(lane.folder, lane);
      void this.#hash(lane);
    }
  }

  #nextLane(): Lane | undefined {
    return this.#lanes
      .values()
      .find(
        ({ queue, threads, waitingThreads }) =>
          queue.length > 0 && (waitingThreads === 0 || threads < MAX_THREADS_WHILE_WAITING),
      );
  }

  /** A message costs more than a small file, yet a crowd of slow files has to reach all threads. */
  #takeBatch({ queue }: Lane): Job[] {
    const share = Math.ceil((queue.length + this.#activeJobs) / (this.#currentWorkers * 2));
    const maxCount = Math.min(share, MAX_BATCH_FILES);
    let bytes = 0;
    let count = 0;
    for (const { file } of queue) {
      bytes += file.size;
      if (count === maxCount || (count > 0 && bytes > MAX_BATCH_BYTES)) break;
      count++;
    }
    this.#activeJobs += count;
    return queue.splice(0, count);
  }

  /** Keeps one thread busy with the files of a folder, until it has no more or another folder's turn comes. */
  async #hash(lane: Lane): Promise<void> {
    const jobs = this.#takeBatch(lane);
    this.#working.add(jobs);
    lane.threads++;
    const releaseSlot = () => {
      if (!this.#working.delete(jobs)) return;
      lane.waitingThreads++;
      this.#distribute();
    };
    const stall = setTimeout(releaseSlot, STALL_MS).unref();
    try {
      await this.#threads.ask(this.#toQuestion(jobs), {
        responseTimeoutMs: PATIENCE_MS,
        isLast: ({ hashes, isFetching }, askMore) => {
          stall.refresh();
          if (isFetching) releaseSlot();
          const answered = jobs.splice(0, hashes.length);
          if (hasLittleLeft(jobs) && this.#working.has(jobs) && this.#nextLane() === lane) {
            const batch = this.#takeBatch(lane);
            jobs.push(...batch);
            askMore(this.#toQuestion(batch));
          }
          this.#answer(answered, hashes);
          return jobs.length === 0;
        },
      });
    } catch (error) {
      this.#fail(lane, jobs, error as Error);
      // Either only this file is stuck, or the whole drive.
      if (error instanceof NotRespondingError) await untilDriveResponds(lane.folder);
    } finally {
      clearTimeout(stall);
      lane.threads--;
      if (!this.#working.delete(jobs)) lane.waitingThreads--;
      if (lane.threads === 0 && lane.queue.length === 0) this.#lanes.delete(lane.folder);
      this.#distribute();
    }
  }

  #toQuestion(jobs: readonly Job[]): FilesToHash {
    return { algorithm: this.#algorithm, files: jobs.map(({ file }) => file) };
  }

  #answer(jobs: readonly Job[], hashes: readonly TimedFileHash[]): void {
    this.#activeJobs -= jobs.length;
    const now = performance.now();
    for (const [index, { file, callback, queuedAt }] of jobs.entries()) {
      const hash = hashes[index] as TimedFileHash;
      if (hash.kind === 'Ok') this.#tuningLog.countFile(file.size);
      const totalDurationMs = now - queuedAt;
      const queueWaitMs = Math.max(0, totalDurationMs - hash.computeDurationMs);
      callback(undefined, { ...hash, totalDurationMs, queueWaitMs });
    }
  }

  #fail(lane: Lane, jobs: Job[], error: Error): void {
    this.#activeJobs -= jobs.length;
    // The thread waits for the first of them; the others have not had their turn.
    if (error instanceof NotRespondingError) lane.queue.unshift(...jobs.splice(1));
    for (const { callback } of jobs) callback(error);
  }
}

/** No files are queued behind a large one, since another thread may get to them sooner. */
function hasLittleLeft(jobs: readonly Job[]): boolean {
  return (
    jobs.length <= MAX_BATCH_FILES / 2 &&
    jobs.reduce((sum, { file }) => sum + file.size, 0) <= MAX_BATCH_BYTES / 2
  );
}

function withdraw(jobs: readonly Job[]): void {
  for (const { callback, queuedAt } of jobs) {
    const waitedMs = performance.now() - queuedAt;
    callback(undefined, {
      kind: 'Withdrawn',
      message: 'Nobody waits for this hash any more',
      totalDurationMs: waitedMs,
      queueWaitMs: waitedMs,
      computeDurationMs: 0,
    });
  }
}
