import type { PcRequest } from '#shared/computer-use/approval-cards.ts';
import type { ComputerPlatform, ComputerUseMode } from '#shared/computer-use/apps.ts';
import type { Processes } from '../../../core/processes/processes.ts';
import { ComputerToolError } from '../tool-error.ts';
import type { ProjectContext, UserFolders } from './places.ts';

export interface PcToolsOptions {
  platform: ComputerPlatform;
  processes: Pick<Processes, 'start'>;
  folders: UserFolders;
  mode(): ComputerUseMode;
  moveToTrash(path: string): Promise<void>;
  /** Finds a document that an Office application has open and that has no unsaved changes. */
  findOpenDocument?(path: string): Promise<OpenDocument | null>;
  /** The shell that runs commands on macOS. */
  macShell?: string;
}

export interface OpenDocument {
  /** Closes it, and waits until its file is no longer locked. */
  close(isLocked: () => Promise<boolean>): Promise<void>;
  /** Returns why it could not be opened again, or an empty text. */
  reopen(): Promise<string>;
}

/** A call of one of the tools for commands and files. */
export interface PcCall {
  conversationId: string;
  input: Record<string, unknown>;
  download?: Uint8Array;
  projects: Promise<ProjectContext>;
  signal: AbortSignal;
  /** Shows a card and resolves with the user's decision: "once", "always", "cancel" or a refusal. */
  ask(request: PcRequest): Promise<string>;
}

export type PcTool = (options: PcToolsOptions, call: PcCall) => Promise<Record<string, unknown>>;

interface Refusals {
  unanswered: string;
  denied: string;
  target: string;
}

/** Shows a card and throws unless the user agrees. */
export async function requireConsent(
  call: Pick<PcCall, 'ask' | 'signal'>,
  request: PcRequest,
  { unanswered, denied, target }: Refusals,
): Promise<'once' | 'always'> {
  const answer = await call.ask(request);
  call.signal.throwIfAborted();
  if (answer === 'cancel') throw new ComputerToolError('user_declined', unanswered);
  const isForAll = answer === 'always' && request.conversationAllow === true;
  if (answer !== 'once' && !isForAll) {
    throw new ComputerToolError('approval_denied', denied, { kind: 'write', target });
  }
  return isForAll ? 'always' : 'once';
}

export function textIn(input: Record<string, unknown>, name: string): string {
  const value = input[name];
  return typeof value === 'string' ? value : '';
}

export function textsIn(input: Record<string, unknown>, name: string): string[] {
  const value = input[name];
  return Array.isArray(value)
    ? value.filter((item): item is string => typeof item === 'string' && item !== '')
    : [];
}

export const shorten = (text: string, length: number) => text.replace(/\s+/g, ' ').trim().slice(0, length);
