import type { RendererLogBatch } from '../diagnostics/renderer-log-batch.ts';
import type { PageBridge } from './types.ts';

/** What the preload script publishes into every page of the application. */
export interface PageGlobals {
  torvan: PageBridge;
  /** One way and without an answer. */
  diagnostics: { logBatch(batch: RendererLogBatch): void };
  /** The path of a file that the page received by a drop or a picker; empty when it has none on disk. */
  files: { getPath(file: File): string };
  platform: string;
}

declare global {
  interface Window extends PageGlobals {}
}
