import type { TranscriptEntry } from '../session/transcript-entries.ts';

/** A group of this size is drawn without a noticeable delay. */
const USUAL_LENGTH = 12;

/** Whether the entry is shown as a compact line. Messages and requests for approval have more space. */
export function isStep(entry: TranscriptEntry): boolean {
  if (entry.kind === 'approval') return entry.decision !== undefined;
  return entry.kind === 'tool' || entry.kind === 'thinking';
}

/**
 * Groups entries, so that a long session stays fast: only the last group is drawn again, and the browser lays out only
 * groups near the view.
 */
export function groupEntries(entries: readonly TranscriptEntry[]): TranscriptEntry[][] {
  const groups: TranscriptEntry[][] = [];
  for (const entry of entries) {
    const group = groups.at(-1);
    // A new group must not separate compact lines, so it starts only with a message.
    const isFull = group && group.length >= USUAL_LENGTH && entry.kind === 'assistant';
    if (!group || isFull || entry.kind === 'user') groups.push([entry]);
    else group.push(entry);
  }
  return groups;
}
