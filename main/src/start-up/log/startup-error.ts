import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { type FsErrorSummary, summarizeFsError } from '../../core/diagnostics/fs-error.ts';

export type StartupErrorSummary = (FsErrorSummary & { stackPreview?: string }) | { message: string };

/** An error as the log events of start-up carry it. */
export function summarizeStartupError(value: unknown): StartupErrorSummary {
  if (!(value instanceof Error)) return { message: String(value) };
  const stackPreview = value.stack?.slice(0, diagnosticsRuntimeLimits.errorStackPreviewMaxChars);
  return { ...summarizeFsError(value), ...(stackPreview && { stackPreview }) };
}
