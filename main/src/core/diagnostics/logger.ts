import type { DiagnosticRecord } from '#shared/diagnostics/event.ts';
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';

export type DiagnosticSink = (record: DiagnosticRecord) => void;

/**
 * Takes all events of the main process to the log; components write theirs with `componentLog`. It works from the first moment: until a sink is attached it holds the
 * first events and shows every one to an optional writer, so that a failed start leaves a trace.
 */
export class DiagnosticsLogger {
  #sink: DiagnosticSink | undefined;
  #preInitFallback: DiagnosticSink | undefined;
  readonly #held: DiagnosticRecord[] = [];
  #droppedCount = 0;
  /** By identity: the held record itself is what the sink receives later. */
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

  /** Attaches the receiver of all events and hands it what was held. */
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

  /** The writer that sees events while there is no sink. */
  setPreInitFallback(writer: DiagnosticSink | undefined): void {
    this.#preInitFallback = writer;
  }

  /** Whether the writer before the sink already took this very record. */
  wasPreInitFallbackWritten(record: object): boolean {
    return this.#writtenBeforeInit.has(record);
  }

  #writeBeforeInit(record: DiagnosticRecord): void {
    if (!this.#preInitFallback) return;
    try {
      this.#preInitFallback(record);
      this.#writtenBeforeInit.add(record);
    } catch {
      // Logging never fails its caller.
    }
  }
}

export const diagnosticsLogger = new DiagnosticsLogger();
