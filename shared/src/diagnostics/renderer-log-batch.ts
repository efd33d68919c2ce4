import type { DiagnosticEvent } from './event.ts';

/** Log events that a page sends in one message. */
export interface RendererLogBatch {
  schemaVersion: 1;
  source: 'renderer';
  /** A new id for every load of the page. */
  windowId: string;
  /** Events are numbered from 1 for each page load. */
  seqStart: number;
  /** `seqStart` - 1 if the batch only reports dropped events. */
  seqEnd: number;
  sentAt: number;
  events: DiagnosticEvent[];
  /** Number of events dropped since the previous batch, by key. */
  droppedSummary?: Record<string, number>;
}
