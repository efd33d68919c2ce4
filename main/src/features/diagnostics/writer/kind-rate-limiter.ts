import { diagnosticsStorageLimits } from '../storage-limits.ts';
import { OTHER_KINDS, trackedKind } from './event-kind.ts';

const MAX_SUMMARIES = 50;

export interface RateLimitSummary {
  kind: string;
  droppedCount: number;
  admittedCount: number;
  /** Set if the summary combines several kinds. */
  mergedKindCount?: number;
}

/** Limits the events of each kind per time window, so that a loop can't fill the log. */
export function createKindRateLimiter() {
  let window = new Map<string, { admitted: number; dropped: number }>();

  return {
    admit(kind: string): boolean {
      const key = trackedKind(window, kind);
      const counts = window.get(key) ?? { admitted: 0, dropped: 0 };
      window.set(key, counts);
      const isAdmitted = counts.admitted < diagnosticsStorageLimits.eventKindPerMinute;
      if (isAdmitted) counts.admitted++;
      else counts.dropped++;
      return isAdmitted;
    },

    /** Starts a new window; answers what was dropped, most frequent first. */
    takeWindow(): RateLimitSummary[] {
      const refused = [...window]
        .map(([kind, { admitted, dropped }]) => ({ kind, droppedCount: dropped, admittedCount: admitted }))
        .filter(({ droppedCount }) => droppedCount > 0)
        .sort((a, b) => b.droppedCount - a.droppedCount);
      window = new Map();
      return mergeBeyondLimit(refused);
    },
  };
}

function mergeBeyondLimit(summaries: RateLimitSummary[]): RateLimitSummary[] {
  const rest = summaries.slice(MAX_SUMMARIES);
  if (rest.length === 0) return summaries;
  const merged = {
    kind: OTHER_KINDS,
    droppedCount: rest.reduce((sum, { droppedCount }) => sum + droppedCount, 0),
    admittedCount: rest.reduce((sum, { admittedCount }) => sum + admittedCount, 0),
    mergedKindCount: rest.length,
  };
  return [...summaries.slice(0, MAX_SUMMARIES), merged];
}
