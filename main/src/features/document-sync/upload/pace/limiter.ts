/*
 * Hands out upload permits under two ceilings, files and bytes under way, and moves the file
 * ceiling by what ended transfers report. A request joins the queue in `acquire` and starts once
 * `#drain` finds that it fits; `release` takes the permit back, records the result in the current
 * window and lets others in. A window with enough results is summarized, compared with the one
 * before and turned into a new target. Nothing here runs on a timer, so a permit that is not
 * released keeps its share of both ceilings.
 */
import { decideNextTarget, type TargetDecision, type TargetLimits } from './next-target.ts';
import { type TransferResult, TransferWindow, type UploadWindowSummary } from './transfer-window.ts';

const GIB = 1024 ** 3;

export interface UploadLimits extends TargetLimits {
  /** How many files may be under way at the start. */
  initialFiles: number;
  /** A larger file goes alone. */
  maxBytesInFlight: number;
  /** After this time a window may close with fewer than `minSamples` transfers. */
  windowMs: number;
  minSamples: number;
}

export interface UploadWindowReport extends Omit<TargetDecision, 'to'> {
  from: number;
  to: number;
  queueOrder: 'size-bucket-round-robin';
  latencyComparable: boolean;
  limits: Pick<UploadLimits, 'minFiles' | 'maxFiles' | 'maxBytesInFlight'>;
  window: UploadWindowSummary;
  previous: Pick<
    UploadWindowSummary,
    'filesPerSec' | 'mbps' | 'uploadP95Ms' | 'fileSizeP95Bytes' | 'bytes' | 'completed'
  > | null;
}

export interface UploadLimiterOptions extends Partial<UploadLimits> {
  onWindow?(report: UploadWindowReport): void;
}

interface SizedEntry {
  size: number;
}

export interface UploadPermit {
  id: number;
  entry: SizedEntry;
  queuedAt: number;
  acquiredAt: number;
  queueMs: number;
  targetMaxFiles: number;
  maxBytesInFlight: number;
  activeFilesAtStart: number;
  activeBytesAtStart: number;
  queuedFilesAtStart: number;
}

interface UploadRequest {
  entry: SizedEntry;
  queuedAt: number;
  grant(permit: UploadPermit): void;
}

/** Lets so many files and bytes out at once as the way to the storage has lately been able to take. */
export class AdaptiveUploadLimiter {
  readonly #limits: UploadLimits;
  readonly #onWindow: UploadLimiterOptions['onWindow'];
  readonly #activePermits = new Set<UploadPermit>();
  /** In the order in which they came. */
  #queue: UploadRequest[] = [];
  #targetMaxFiles: number;
  /**
   * Sum of `sizeOf` over `#activePermits`; `#start` and `release` change the two together.
   */
  #activeBytes = 0;
  #lastPermitId = 0;
  #window = new TransferWindow();
  #previousSummary: UploadWindowSummary | null = null;

  constructor({ onWindow, ...limits }: UploadLimiterOptions = {}) {
    this.#limits = normalizeLimits(limits);
    this.#onWindow = onWindow;
    this.#targetMaxFiles = this.#limits.initialFiles;
  }

  /** A permit once given comes back through `release` alone. */
  acquire(entry: SizedEntry): { permit: Promise<UploadPermit>; cancel(): void } {
    const { promise: permit, resolve: grant } = Promise.withResolvers<UploadPermit>();
    const request = { entry, queuedAt: Date.now(), grant };
    this.#queue.push(request);
    // Measured before `#drain`, so a file that goes straight through still counts as a queue of
    // one.
    this.#window.queuedMax = Math.max(this.#window.queuedMax, this.#queue.length);
    this.#drain();
    // Cancelling works while the request waits, and its promise then stays pending for good. After
    // the grant it changes nothing, and the permit must still be released.
    return { permit, cancel: () => this.#leaveQueue(request) };
  }

  /** Counts once for each permit. */
  release(permit: UploadPermit, result: TransferResult): void {
    // Matched by identity: a second release, or a copy of the permit, stops here and cannot lower
    // `#activeBytes` again.
    if (!this.#activePermits.delete(permit)) return;
    // Read again from the entry, so the size must not change while the permit is out.
    const size = sizeOf(permit.entry);
    this.#activeBytes -= size;
    this.#window.add(size, permit.queueMs, result);
    // Comes before `#drain`, so that the files let in next already follow the new target and count
    // in the new window.
    if (this.#isWindowDue()) this.#closeWindow();
    this.#drain();
  }

  snapshot() {
    const { minFiles, maxFiles, maxBytesInFlight } = this.#limits;
    return {
      targetMaxFiles: this.#targetMaxFiles,
      minFiles,
      maxFiles,
      maxBytesInFlight,
      activeFiles: this.#activePermits.size,
      activeBytes: this.#activeBytes,
      queuedFiles: this.#queue.length,
    };
  }

  /** What does not fit yet is overtaken by what does. */
  #drain(): void {
    while (true) {
      // Searches from the front again after each start, because a start changes what fits. With
      // 900 of 1000 bytes out, a 200-byte file at the front waits while a 50-byte file behind it
      // goes.
      const request = this.#queue.find(({ entry }) => this.#isAdmissible(sizeOf(entry)));
      if (!request) return;
      this.#leaveQueue(request);
      this.#start(request);
    }
  }

  #isAdmissible(size: number): boolean {
    const activeFiles = this.#activePermits.size;
    // After a decrease more files may be active than the target allows. None is stopped; new ones
    // wait until enough have come back.
    if (activeFiles >= this.#targetMaxFiles) return false;
    // With nothing active any size may go, or a file above the byte limit would wait forever. Once
    // it is out, the sum exceeds the limit and keeps even an empty file back.
    return activeFiles === 0 || this.#activeBytes + size <= this.#limits.maxBytesInFlight;
  }

  #leaveQueue(request: UploadRequest): void {
    this.#queue = this.#queue.filter((other) => other !== request);
  }

  #start({ entry, queuedAt, grant }: UploadRequest): void {
    const acquiredAt = Date.now();
    this.#activeBytes += sizeOf(entry);
    const activeFiles = this.#activePermits.size + 1;
    this.#window.activeMax = Math.max(this.#window.activeMax, activeFiles);
    this.#window.bytesInFlightMax = Math.max(this.#window.bytesInFlightMax, this.#activeBytes);
    const permit = {
      id: ++this.#lastPermitId,
      entry,
      queuedAt,
      acquiredAt,
      queueMs: Math.max(0, acquiredAt - queuedAt),
      targetMaxFiles: this.#targetMaxFiles,
      maxBytesInFlight: this.#limits.maxBytesInFlight,
      activeFilesAtStart: activeFiles,
      activeBytesAtStart: this.#activeBytes,
      queuedFilesAtStart: this.#queue.length,
    };
    this.#activePermits.add(permit);
    grant(permit);
  }

  #isWindowDue(): boolean {
    const { windowMs, minSamples } = this.#limits;
    const { samples, startedAt } = this.#window;
    if (samples >= minSamples) return true;
    // With a target of 4 and the default limits, 4 results are enough after 5 seconds. Without
    // this a low target would wait long for 16 results before it could change.
    return (
      Date.now() - startedAt >= windowMs && samples >= Math.max(2, Math.min(this.#targetMaxFiles, minSamples))
    );
  }

  #closeWindow(): void {
    const from = this.#targetMaxFiles;
    const previous = this.#previousSummary;
    const summary = this.#window.summarize(from);
    const decision = decideNextTarget(from, summary, previous, this.#limits);
    this.#targetMaxFiles = decision.to;
    this.#previousSummary = summary;
    this.#window = new TransferWindow();
    const { minFiles, maxFiles, maxBytesInFlight } = this.#limits;
    // Called once the new target and window are in place, so a `snapshot` taken in the callback
    // shows the new target.
    this.#onWindow?.({
      ...decision,
      from,
      queueOrder: 'size-bucket-round-robin',
      latencyComparable: previous !== null,
      limits: { minFiles, maxFiles, maxBytesInFlight },
      window: summary,
      previous: previous && {
        filesPerSec: previous.filesPerSec,
        mbps: previous.mbps,
        uploadP95Ms: previous.uploadP95Ms,
        fileSizeP95Bytes: previous.fileSizeP95Bytes,
        bytes: previous.bytes,
        completed: previous.completed,
      },
    });
  }
}

/**
 * Fills in defaults and lets the lower bound win: `minFiles` 4 with `maxFiles` 2 gives 4 for both,
 * and `initialFiles` 16 is then cut to 4. At least one file must be allowed, or `#isAdmissible`
 * would refuse everything.
 */
function normalizeLimits(given: Partial<UploadLimits>): UploadLimits {
  const minFiles = Math.max(1, Math.floor(given.minFiles ?? 1));
  const maxFiles = Math.max(minFiles, Math.floor(given.maxFiles ?? 32));
  return {
    minFiles,
    maxFiles,
    initialFiles: clamp(Math.floor(given.initialFiles ?? 16), minFiles, maxFiles),
    maxBytesInFlight: Math.max(1, given.maxBytesInFlight ?? GIB),
    windowMs: Math.max(250, given.windowMs ?? 5000),
    minSamples: Math.max(1, given.minSamples ?? 16),
    queueShareToIncrease: clamp(given.queueShareToIncrease ?? 0.15, 0, 1),
    activeUtilizationToIncrease: clamp(given.activeUtilizationToIncrease ?? 0.8, 0, 1),
    improvementRatio: Math.max(0, given.improvementRatio ?? 0.1),
    latencyRegressionRatio: Math.max(0, given.latencyRegressionRatio ?? 0.5),
  };
}

function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value));
}

/**
 * A size that is negative, infinite or not a number weighs nothing, which keeps the running sum
 * usable; the file still takes a place.
 */
function sizeOf({ size }: SizedEntry): number {
  return Number.isFinite(size) && size > 0 ? size : 0;
}
