import type { ApprovalKind } from './events.ts';

/**
 * What is allowed without asking once the user has said so. Outside a sandbox commands are asked about each time: they
 * could reach everything that the user can.
 */
export function isAutoApproved(kind: ApprovalKind, sandboxed: boolean): boolean {
  return kind === 'file_write' || (sandboxed && (kind === 'command' || kind === 'other'));
}
