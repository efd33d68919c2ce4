import type { TranscriptEntry } from '../session/transcript-entries.ts';

/** Small enough that a group takes no time that anybody notices. */
const USUAL_LENGTH = 12;

/** Lines that stand close together: all but what is said and what has to be decided. */
export function isStep(entry: TranscriptEntry): boolean {
  if (entry.kind === 'approval') return entry.decision !== undefined;
  return entry.kind === 'tool' || entry.kind === 'thinking';
}

/** Only the last group changes and only those in view are laid out, however long a session is. */
export function groupEntries(entries: readonly TranscriptEntry[]): TranscriptEntry[][] {
  const groups: TranscriptEntry[][] = [];
  for (const entry of entries) {
    const group = groups.at(-1);
    // Never before a line that may come to stand close to the one above.
    const isFull = group && group.length >= USUAL_LENGTH && entry.kind === 'assistant';
    if (!group || isFull || entry.kind === 'user') groups.push([entry]);
    else group.push(entry);
  }
  return groups;
}
