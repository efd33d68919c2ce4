/*
 * Counts cache hits, misses and forced hashes in a Burst and logs them as one event once no record
 * has come for the debounce time. Each record method hands a small counting step to #record, which
 * applies it to the current burst and restarts the timer. When the timer runs out, flush puts a
 * fresh burst in place and logs the figures of the old one.
 */
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { Counts } from '../../../../core/diagnostics/counts.ts';
import { docSyncLog } from '../../log/doc-sync-log.ts';
import { fileNameOf, roundTo } from '../../log/values.ts';
import type { HashRecord } from '../contract.ts';
import type { HashLookupResult, HashMissReason } from './store.ts';

const log = docSyncLog('hash', 'file-hasher');

type Miss = Extract<HashLookupResult, { status: 'miss' }>;
type HashedEntry = Pick<HashRecord, 'path' | 'size' | 'mtimeMs'>;

const EVENT = 'hash_cache_batch_finished';

/** Tells of a burst of hashing in one event: what the cache knew, and why it didn't know the rest. */
export class HashCacheSummary {
  #burst = new Burst();
  #quietTimer: NodeJS.Timeout | undefined;

  recordHit(lookupMs: number): void {
    this.#record((burst) => {
      burst.hit++;
      burst.lookupTimesMs.push(lookupMs);
    });
  }

  recordMiss(entry: HashedEntry, { reason, previous }: Miss, lookupMs: number): void {
    this.#record((burst) => {
      burst.miss++;
      burst.lookupTimesMs.push(lookupMs);
      burst.addRehash(entry, reason, previous);
    });
  }

  recordForced(entry: HashedEntry): void {
    this.#record((burst) => {
      burst.forced++;
      burst.addRehash(entry, 'forced');
    });
  }

  flush(): void {
    // Without this, a flush called before the timer runs out would leave it pending, and it could
    // cut the next burst short.
    clearTimeout(this.#quietTimer);
    const burst = this.#burst;
    this.#burst = new Burst();
    // An empty burst is not logged, so flushing twice in a row tells nothing the second time.
    if (burst.requested > 0) log.info(EVENT, burst.summarize());
  }

  #record(count: (burst: Burst) => void): void {
    // Comes before the counting, so that no burst grows in memory while nobody is told of it.
    if (!log.isEnabled(EVENT)) return;
    count(this.#burst);
    clearTimeout(this.#quietTimer);
    const delayMs = diagnosticsRuntimeLimits.documentSyncHashCacheSummaryDebounceMs;
    // A waiting summary doesn't keep the process alive; whoever needs the last burst at exit has
    // to call flush.
    this.#quietTimer = setTimeout(() => this.flush(), delayMs).unref();
  }
}

class Burst {
  hit = 0;
  miss = 0;
  forced = 0;
  /**
   * Holds lookups only. Forced hashes add no time here, which keeps them out of the average.
   */
  readonly lookupTimesMs: number[] = [];
  readonly #reasons = new Counts();
  readonly #samples: object[] = [];

  get requested(): number {
    return this.hit + this.miss + this.forced;
  }

  addRehash(entry: HashedEntry, reason: HashMissReason | 'forced', previous?: HashRecord): void {
    // Counted before the limit is checked, so the reasons cover every rehash even when the samples
    // are full.
    this.#reasons.add(reason);
    if (this.#samples.length === diagnosticsRuntimeLimits.documentSyncHashMissSampleMaxCount) return;
    // Without a known earlier record, previous and delta are left out. With one, size 3 after 1
    // and time 10.25 after 10 give a delta of 2 bytes and 0.25 ms.
    this.#samples.push({
      name: fileNameOf(entry.path),
      reason,
      current: { bytes: entry.size, mtimeMs: entry.mtimeMs },
      ...(previous && {
        previous: { bytes: previous.size, mtimeMs: previous.mtimeMs },
        delta: {
          bytes: entry.size - previous.size,
          mtimeMs: roundTo(entry.mtimeMs - previous.mtimeMs, 3),
        },
      }),
    });
  }

  summarize() {
    const { hit, miss, forced, requested } = this;
    const lookups = hit + miss;
    const rehashed = miss + forced;
    const lookupMs = this.lookupTimesMs.reduce((sum, time) => sum + time, 0);
    // With no lookups the average is 0 but the ratio is null, since 0 would mean that every lookup
    // missed.
    return {
      requested,
      hit,
      miss,
      forced,
      rehashed,
      lookupMs: roundTo(lookupMs),
      lookupAvgMs: lookups > 0 ? roundTo(lookupMs / lookups) : 0,
      lookupMaxMs: roundTo(this.lookupTimesMs.reduce((longest, time) => Math.max(longest, time), 0)),
      hitRatio: lookups > 0 ? roundTo(hit / lookups, 4) : null,
      missReasons: this.#reasons.ordered(),
      samples: this.#samples,
      samplesTruncated: rehashed > this.#samples.length,
    };
  }
}
