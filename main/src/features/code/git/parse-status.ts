import type { GitStatus } from '#shared/ipc/namespaces/code.ts';

export interface ChangedPath {
  /** Relative to the top of the repository. */
  path: string;
  /** The path before a rename. */
  from?: string;
  status: GitStatus['files'][number]['status'];
  /** Whether the file has changes that are not staged. */
  isUnstaged: boolean;
}

export interface ParsedStatus {
  /** Null if no branch is checked out, but a commit. */
  branch: string | null;
  hasUpstream: boolean;
  ahead: number;
  behind: number;
  files: ChangedPath[];
}

/** For each kind of record, the number of fields before its path. */
const fieldCounts: Record<string, number> = { '1': 8, '2': 9, u: 10, '?': 1 };

/** Parses the output of `git status --porcelain=v2 --branch -z`. */
export function parseStatus(output: string): ParsedStatus {
  const status: ParsedStatus = { branch: null, hasUpstream: false, ahead: 0, behind: 0, files: [] };
  const records = output.split('\0');
  for (let index = 0; index < records.length; index++) {
    const [kind = '', ...fields] = (records[index] ?? '').split(' ');
    if (kind === '#') readHeader(status, fields);
    const fieldCount = fieldCounts[kind];
    if (fieldCount === undefined) continue;
    const path = fields.slice(fieldCount - 1).join(' ');
    const columns = kind === '?' ? '??' : (fields[0] ?? '');
    status.files.push({
      path,
      // In a renamed or copied file's entry, the old path is a record of its own.
      ...(kind === '2' && { from: records[++index] ?? '' }),
      status: kind === 'u' ? 'conflicted' : statusOf(columns),
      isUnstaged: columns[1] !== '.',
    });
  }
  return status;
}

function readHeader(status: ParsedStatus, [name, ...values]: string[]): void {
  if (name === 'branch.head' && values[0] !== '(detached)') status.branch = values.join(' ');
  if (name !== 'branch.ab') return;
  // Git leaves this line out if the upstream branch doesn't exist.
  status.hasUpstream = true;
  [status.ahead, status.behind] = values.map((value) => Math.abs(Number(value))) as [number, number];
}

function statusOf(columns: string): ChangedPath['status'] {
  if (columns === '??') return 'untracked';
  if (columns.includes('R')) return 'renamed';
  if (columns.includes('D')) return 'deleted';
  return columns.includes('A') ? 'added' : 'modified';
}
