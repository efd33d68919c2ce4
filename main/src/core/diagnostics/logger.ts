import type { DiagnosticRecord } from '#shared/diagnostics/event.ts';
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';

export type DiagnosticSink = (record: DiagnosticRecord) => void;

/**
 * Passes all log events of the main process to a sink; components log through `componentLog`. Until the sink
 * is set it buffers the first events and also passes each to an optional fallback writer, so that a failed
 * start leaves a log.
 */
export class DiagnosticsLogger {
  #sink: DiagnosticSink | undefined;
  #preInitFallback: DiagnosticSink | undefined;
  readonly #held: DiagnosticRecord[] = [];
  #droppedCount = 0;
  /** By identity: the buffered object itself is passed to the sink later. */
  readonly #writtenBeforeInit = new WeakSet<object>();

  log(record: DiagnosticRecord): void {
    if (this.#sink) {
      this.#sink(record);
      return;
    }
    const copy = { ...record, ts: record.ts ?? Date.now() };
    if (this.#held.length < diagnosticsRuntimeLimits.mainPreInitBufferMaxCount) this.#held.push(copy);
    else this.#droppedCount++;
    this.#writeBeforeInit(copy);
  }

  /** Sets the receiver of all events and flushes the buffer to it. */
  setSink(sink: DiagnosticSink): void {
    this.#sink = sink;
    for (let record = this.#held.shift(); record; record = this.#held.shift()) sink(record);
    if (this.#droppedCount === 0) return;
    const droppedCount = this.#droppedCount;
    this.#droppedCount = 0;
    sink({
      ts: Date.now(),
      level: 'warn',
      channel: 'diagnostic',
      process: 'main',
      module: 'diagnostics.logger',
      event: 'preinit_buffer_drop_summary',
      fingerprint: 'diagnostics.logger.preinit_buffer_overflow',
      droppedCount,
      payload: { maxCount: diagnosticsRuntimeLimits.mainPreInitBufferMaxCount },
    });
  }

  /** Receives the events until the sink is set. */
  setPreInitFallback(writer: DiagnosticSink | undefined): void {
    this.#preInitFallback = writer;
  }

  /** Whether the fallback writer has already written this record. */
  wasPreInitFallbackWritten(record: object): boolean {
    return this.#writtenBeforeInit.has(record);
  }

  #writeBeforeInit(record: DiagnosticRecord): void {
    if (!this.#preInitFallback) return;
    try {
      this.#preInitFallback(record);
      this.#writtenBeforeInit.add(record);
    } catch {
      // Logging never throws.
    }
  }
}

export const diagnosticsLogger = new DiagnosticsLogger();
