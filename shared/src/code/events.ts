export type ApprovalKind = 'command' | 'file_write' | 'network' | 'outside_workspace' | 'other';
export type ApprovalDecision = 'once' | 'session' | 'reject';
export type TurnEnd = 'completed' | 'interrupted' | 'failed';

/** Why a step asks that would otherwise go unasked, or hold for a session. */
export type ApprovalConcern = 'secrets' | 'git' | 'preview';

export interface ApprovalRequested {
  type: 'approval_requested';
  requestId: string;
  /** The step that waits for it. */
  toolCallId?: string;
  kind: ApprovalKind;
  concern?: ApprovalConcern;
  targets: string[];
  /** What "session" would allow from then on. */
  sessionPatterns: string[];
  patch?: string;
  /** In which a command runs. */
  folder?: string;
  hosts?: string[];
  /** It was allowed without asking. */
  autoApproved?: boolean;
}

/** Why a step was not carried out: its user has refused it, or it would have undone what others did in a file. */
export type ToolRefusal = 'rejected' | 'outdated';

/** Files that hold something else since a command ran. What they held before is kept. */
export interface OverwrittenFiles {
  /** Relative to the folder. */
  files: string[];
  /** Whether they hold again what they held before. */
  isRestored: boolean;
}

export interface TokenUsage {
  input: number;
  output: number;
  cacheRead: number;
  cacheWrite: number;
}

/** What the coding agent does, as it happens. */
export type CodeAgentEvent =
  | { type: 'message_delta'; text: string }
  | { type: 'thinking_delta'; text: string }
  | { type: 'step_started' }
  | { type: 'retrying'; attempt: number; error: string; waitMs?: number }
  | { type: 'tool_preparing'; toolCallId: string; name: string }
  | { type: 'tool_started'; toolCallId: string; name: string; input: unknown }
  /** The end of what a running command has printed so far. */
  | { type: 'tool_output'; toolCallId: string; text: string }
  /** The agent goes on while the command runs. It is finished later, perhaps after the turn. */
  | { type: 'tool_in_background'; toolCallId: string }
  | { type: 'tool_finished'; toolCallId: string; ok: boolean; summary: string; refusal?: ToolRefusal }
  | { type: 'files_overwritten'; toolCallId: string; overwritten: OverwrittenFiles }
  | ApprovalRequested
  | { type: 'approval_resolved'; requestId: string; decision: ApprovalDecision }
  | { type: 'plan_updated'; items: unknown[] }
  /** The conversation was full. The model goes on with a summary of it. */
  | { type: 'summarized' }
  | { type: 'usage'; tokens: TokenUsage; costUsd: number }
  | { type: 'turn_ended'; reason: TurnEnd; error?: string }
  | { type: 'preview_requested'; url: string };

/** What happened in a session before the page came. */
export type TranscriptItem =
  | { type: 'user'; text: string }
  | { type: 'assistant'; text: string }
  | {
      type: 'tool';
      toolCallId: string;
      name: string;
      input: unknown;
      ok: boolean;
      summary: string;
      refusal?: ToolRefusal;
      overwritten?: OverwrittenFiles;
      pending?: boolean;
      isInBackground?: boolean;
    }
  | { type: 'summarized' }
  | { type: 'turn_ended'; reason: Exclude<TurnEnd, 'completed'>; error?: string };
