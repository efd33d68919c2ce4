import type { DiagnosticInput } from '#shared/diagnostics/normalize.ts';
import type { RendererLogBatch } from '#shared/diagnostics/renderer-log-batch.ts';

/** The records of a page's batch; undefined if it is malformed. */
export function readRendererBatch(
  value: unknown,
  senderId: number | undefined,
): DiagnosticInput[] | undefined {
  if (!isRendererBatch(value)) return undefined;
  const { seqStart, seqEnd, events, droppedSummary } = value;
  const windowId = value.windowId || String(senderId ?? 'unknown');
  const drops = Object.entries(droppedSummary ?? {}).map(([fingerprint, droppedCount]) => ({
    level: 'warn',
    channel: 'diagnostic',
    module: 'diagnostics.renderer',
    event: 'renderer_drop_summary',
    fingerprint,
    droppedCount,
    payload: { windowId, sourceSeqStart: seqStart, sourceSeqEnd: seqEnd },
  }));
  // Overrides the process name that the page sent.
  return [...drops, ...events].map((event) => ({ ...event, process: 'renderer' }));
}

function isRendererBatch(value: unknown): value is RendererLogBatch {
  if (typeof value !== 'object' || value === null) return false;
  const batch = value as Record<keyof RendererLogBatch, unknown>;
  return (
    batch.schemaVersion === 1 &&
    batch.source === 'renderer' &&
    typeof batch.windowId === 'string' &&
    [batch.seqStart, batch.seqEnd, batch.sentAt].every((field) => typeof field === 'number') &&
    Array.isArray(batch.events)
  );
}
