import type { AssignableRole } from '#shared/service-api/teams.ts';

export interface InviteRowState {
  /** Tells the rows apart while they are edited. */
  readonly id: string;
  /** As typed. */
  readonly email: string;
  readonly role: AssignableRole;
}

export type InviteEntry = Pick<InviteRowState, 'email' | 'role'>;

export function createRow(email = '', role: AssignableRole = 'member'): InviteRowState {
  return { id: crypto.randomUUID(), email, role };
}

export function updateRow(
  rows: readonly InviteRowState[],
  id: string,
  changes: Partial<InviteEntry>,
): readonly InviteRowState[] {
  return rows.map((row) => (row.id === id ? { ...row, ...changes } : row));
}

/** The addresses in a pasted text, one a line or separated by commas or semicolons. */
export function splitAddresses(text: string): string[] {
  return text
    .split(/[\r\n,;]+/)
    .map((address) => address.trim())
    .filter((address) => address !== '');
}

/** The first address goes into the row, every further one into a new row below it. */
export function pasteAddresses(
  rows: readonly InviteRowState[],
  id: string,
  [first, ...others]: readonly string[],
): readonly InviteRowState[] {
  return rows.flatMap((row) =>
    row.id === id ? [{ ...row, email: first ?? '' }, ...others.map((address) => createRow(address))] : [row],
  );
}

/** Whom the rows invite. Of two rows with the same address the upper one counts. */
export function validEntries(rows: readonly InviteRowState[]): InviteEntry[] {
  const entries = new Map<string, InviteEntry>();
  for (const { email, role } of rows) {
    const address = email.trim();
    if (address !== '' && !entries.has(address)) entries.set(address, { email: address, role });
  }
  return [...entries.values()];
}
