import type { RendererLogBatch } from '../diagnostics/renderer-log-batch.ts';
import type { PageBridge } from './types.ts';

/** Global variables that the preload script adds to every page. */
export interface PageGlobals {
  torvan: PageBridge;
  /** Sends without waiting for an answer. */
  diagnostics: { logBatch(batch: RendererLogBatch): void };
  /** Path of a dropped or selected file; empty if it does not exist on disk. */
  files: { getPath(file: File): string };
  platform: string;
}

declare global {
  interface Window extends PageGlobals {}
}
