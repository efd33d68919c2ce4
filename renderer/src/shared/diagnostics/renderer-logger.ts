import { dropKeyOf, schemaDropKey } from '#shared/diagnostics/drop-key.ts';
import type { DiagnosticDetails, DiagnosticLevel, DiagnosticRecord } from '#shared/diagnostics/event.ts';
import { EventQueue } from '#shared/diagnostics/event-queue.ts';
import { diagnosticsRuntimeLimits as limits } from '#shared/diagnostics/limits.ts';
import { normalizeDiagnosticEvent } from '#shared/diagnostics/normalize.ts';
import type { RendererLogBatch } from '#shared/diagnostics/renderer-log-batch.ts';

const batchLimits = { maxCount: limits.rendererBatchMaxCount, maxBytes: limits.rendererBatchMaxBytes };

/** Collects the page's events and hands them to the main process in numbered batches. Never throws. */
export class RendererLogger {
  readonly #windowId = createWindowId();
  readonly #queue = new EventQueue({
    maxCount: limits.rendererQueueMaxCount,
    maxBytes: limits.rendererQueueMaxBytes,
  });
  #lastSequence = 0;
  #flushTimer: ReturnType<typeof setTimeout> | undefined;

  readonly debug = this.#logAs('debug');
  readonly info = this.#logAs('info');
  readonly warn = this.#logAs('warn');
  readonly error = this.#logAs('error');
  readonly fatal = this.#logAs('fatal');

  log(record: DiagnosticRecord): void {
    const { event, error } = normalizeDiagnosticEvent(record, { defaultProcess: 'renderer' });
    if (error) {
      this.#queue.countDrop(schemaDropKey(error));
      return;
    }
    this.#queue.add(event);
    if (event.level === 'error' || event.level === 'fatal')
      this.#scheduleFlush(limits.rendererErrorFlushDelayMs);
    else if (this.#queue.length >= batchLimits.maxCount || this.#queue.bytes >= batchLimits.maxBytes)
      this.flush();
    else this.#scheduleFlush(limits.rendererFlushIntervalMs);
  }

  flush(): void {
    clearTimeout(this.#flushTimer);
    this.#flushTimer = undefined;
    if (this.#queue.length === 0 && !this.#queue.hasDrops) return;

    // A page that has gone has no window any more.
    const send = globalThis.window?.diagnostics?.logBatch;
    if (!send) {
      this.#queue.takeAll();
      this.#queue.takeDropCounts();
      return;
    }
    const batch = this.#takeBatch();
    try {
      send(batch);
    } catch {
      for (const event of batch.events) this.#queue.countDrop(dropKeyOf(event));
    }
    if (this.#queue.length > 0) this.#scheduleFlush(limits.rendererFlushIntervalMs);
  }

  #logAs(level: DiagnosticLevel) {
    return (details: DiagnosticDetails): void => this.log({ ...details, level });
  }

  #scheduleFlush(delayMs: number): void {
    this.#flushTimer ??= setTimeout(() => this.flush(), delayMs);
  }

  #takeBatch(): RendererLogBatch {
    const events = this.#queue.take(batchLimits);
    const drops = this.#queue.takeDropCounts();
    const seqStart = this.#lastSequence + 1;
    this.#lastSequence += events.length;
    return {
      schemaVersion: 1,
      source: 'renderer',
      windowId: this.#windowId,
      seqStart,
      seqEnd: this.#lastSequence,
      sentAt: Date.now(),
      events,
      ...(drops.size > 0 && { droppedSummary: Object.fromEntries(drops) }),
    };
  }
}

export const rendererLogger = new RendererLogger();

function createWindowId(): string {
  return `w_${crypto.randomUUID()}`;
}
