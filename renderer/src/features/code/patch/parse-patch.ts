export interface PatchLine {
  kind: 'same' | 'added' | 'removed' | 'gap';
  /** Of the old text for what was removed, of the new one for everything else. */
  number?: number;
  text: string;
}

const HUNK = /^@@ -(\d+)(?:,\d+)? \+(\d+)(?:,\d+)? @@/;

/** The lines of a unified patch. Between two places of a file there is a gap, before another file its name. */
export function parsePatch(patch: string): PatchLine[] {
  const lines: PatchLine[] = [];
  let old = 0;
  let now = 0;
  let isInHunk = false;
  const files = patch.match(/^\+\+\+ /gm)?.length ?? 0;
  for (const line of patch.replace(/\n$/, '').split('\n')) {
    const hunk = HUNK.exec(line);
    if (hunk) {
      if (lines.length > 0 && lines.at(-1)?.kind !== 'gap') lines.push({ kind: 'gap', text: '' });
      [old, now, isInHunk] = [Number(hunk[1]), Number(hunk[2]), true];
    } else if (/^(?:diff --git|Index:) /.test(line)) {
      isInHunk = false;
    } else if (!isInHunk) {
      const name = /^\+\+\+ (?:b\/)?(.+?)\t?$/.exec(line)?.[1];
      if (files > 1 && name) lines.push({ kind: 'gap', text: name });
      else if (/^Binary files /.test(line)) lines.push({ kind: 'gap', text: line });
    } else if (line.startsWith('+')) lines.push({ kind: 'added', number: now++, text: line.slice(1) });
    else if (line.startsWith('-')) lines.push({ kind: 'removed', number: old++, text: line.slice(1) });
    else if (!line.startsWith('\\')) {
      lines.push({ kind: 'same', number: now++, text: line.slice(1) });
      old++;
    }
  }
  return lines;
}
