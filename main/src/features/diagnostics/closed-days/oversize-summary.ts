import { setImmediate as yieldToEventLoop } from 'node:timers/promises';
import { messageOf } from '#shared/errors/describe-error.ts';
import { diagnosticsStorageLimits } from '../storage-limits.ts';
import { type KindGroup, openLogDbReader } from '../store/log-db-reader.ts';
import { dbFileBytes } from '../store/store-files.ts';
import { kindOf, trackedKind } from '../writer/event-kind.ts';

interface KindSummary {
  kind: string;
  count: number;
  payloadBytes: number;
  firstTs: number;
  lastTs: number;
}

export interface OversizedDbSummary {
  fileBytes: number;
  scannedRows: number;
  estimatedRows: number;
  budgetExceeded: boolean;
  durationMs: number;
  firstTs: number | null;
  lastTs: number | null;
  topByCount: KindSummary[];
  topByBytes: KindSummary[];
  error?: string;
}

const { oversizedDbSummaryChunkRows, oversizedDbSummaryTimeBudgetMs, oversizedDbSummaryTopKinds } =
  diagnosticsStorageLimits;

/** Describes the content of a store that is too large to export, within a time limit. */
export async function summarizeOversizedDb(
  dbPath: string,
  { now }: { now: () => number },
): Promise<OversizedDbSummary> {
  const startedAt = now();
  const fileBytes = dbFileBytes(dbPath);
  const kinds = new Map<string, KindSummary>();
  let scannedRows = 0;
  let estimatedRows = 0;
  let budgetExceeded = false;
  let error: string | undefined;
  try {
    using reader = openLogDbReader(dbPath);
    const { minId, maxId } = reader.getIdRange() ?? { minId: 1, maxId: 0 };
    estimatedRows = maxId - minId + 1;
    for (let fromId = minId; fromId <= maxId; fromId += oversizedDbSummaryChunkRows) {
      if (now() - startedAt > oversizedDbSummaryTimeBudgetMs) {
        budgetExceeded = true;
        break;
      }
      for (const group of reader.summarizeIdRange(fromId, fromId + oversizedDbSummaryChunkRows - 1)) {
        addGroup(kinds, group);
        scannedRows += group.count;
      }
      await yieldToEventLoop();
    }
  } catch (failure) {
    error = messageOf(failure);
  }

  const summaries = [...kinds.values()];
  return {
    fileBytes,
    scannedRows,
    estimatedRows,
    budgetExceeded,
    durationMs: now() - startedAt,
    firstTs: summaries.length > 0 ? Math.min(...summaries.map(({ firstTs }) => firstTs)) : null,
    lastTs: summaries.length > 0 ? Math.max(...summaries.map(({ lastTs }) => lastTs)) : null,
    topByCount: topKinds(summaries, ({ count }) => count),
    topByBytes: topKinds(summaries, ({ payloadBytes }) => payloadBytes),
    ...(error !== undefined && { error }),
  };
}

function addGroup(kinds: Map<string, KindSummary>, group: KindGroup): void {
  const kind = trackedKind(kinds, kindOf(group));
  const known = kinds.get(kind);
  kinds.set(kind, {
    kind,
    count: (known?.count ?? 0) + group.count,
    payloadBytes: (known?.payloadBytes ?? 0) + group.payloadBytes,
    firstTs: Math.min(known?.firstTs ?? group.minTs, group.minTs),
    lastTs: Math.max(known?.lastTs ?? group.maxTs, group.maxTs),
  });
}

function topKinds(summaries: KindSummary[], measure: (summary: KindSummary) => number): KindSummary[] {
  return summaries.toSorted((a, b) => measure(b) - measure(a)).slice(0, oversizedDbSummaryTopKinds);
}
