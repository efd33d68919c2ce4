import type { DiagnosticEvent } from './event.ts';

/** What a page hands to the main process at once. */
export interface RendererLogBatch {
  schemaVersion: 1;
  source: 'renderer';
  /** Made anew on every load of the page. */
  windowId: string;
  /** The events of one page load are numbered from 1, across its batches. */
  seqStart: number;
  /** One less than `seqStart` when the batch only tells of dropped events. */
  seqEnd: number;
  sentAt: number;
  events: DiagnosticEvent[];
  /** How many events the page dropped since its previous batch, by drop key. */
  droppedSummary?: Record<string, number>;
}
