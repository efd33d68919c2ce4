import type { DiagnosticEvent } from '#shared/diagnostics/event.ts';
import { diagnosticsStorageLimits } from '../storage-limits.ts';
import { kindOf, trackedKind } from './event-kind.ts';

/** Counts events that were dropped because the store was full. */
export class CapDrops {
  #droppedCount = 0;
  #kinds = new Map<string, number>();

  get droppedCount(): number {
    return this.#droppedCount;
  }

  count(event: DiagnosticEvent): void {
    const kind = trackedKind(this.#kinds, kindOf(event));
    this.#droppedCount++;
    this.#kinds.set(kind, (this.#kinds.get(kind) ?? 0) + 1);
  }

  /** Answers and resets the counts, with the most frequent kinds. */
  take() {
    const topKinds = [...this.#kinds]
      .sort(([, a], [, b]) => b - a)
      .slice(0, diagnosticsStorageLimits.oversizedDbSummaryTopKinds)
      .map(([kind, count]) => ({ kind, count }));
    const droppedCount = this.#droppedCount;
    this.#droppedCount = 0;
    this.#kinds = new Map();
    return { droppedCount, topKinds };
  }
}
