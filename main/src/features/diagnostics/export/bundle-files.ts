import type { DiagnosticUploadKind } from '#shared/diagnostics/event.ts';

export const MANIFEST_FILE = 'manifest.json';
/** Marks a bundle whose upload has finished. */
export const UPLOADED_MARKER = '.uploaded';

/** Makes a safe file name of any text. */
export function sanitizeFileSegment(text: string): string {
  return text.replace(/[^A-Za-z0-9._=-]/g, '_');
}

export function eventsFileName(
  uploadKind: DiagnosticUploadKind,
  { userId, localDate, rangeEnd }: { userId: string; localDate: string; rangeEnd: number },
): string {
  const day = `${sanitizeFileSegment(userId) || 'unknown'}-${localDate}`;
  return uploadKind === 'daily' ? `${day}.jsonl.gz` : `${day}-${formatLocalTime(rangeEnd, '')}.jsonl.gz`;
}

/** Hours, minutes and seconds with two digits each. */
export function formatLocalTime(ts: number, separator: string): string {
  const date = new Date(ts);
  const parts = [date.getHours(), date.getMinutes(), date.getSeconds()];
  return parts.map((part) => String(part).padStart(2, '0')).join(separator);
}
