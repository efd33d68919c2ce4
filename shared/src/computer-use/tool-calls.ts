import type { ComputerPlatform, ComputerUseMode } from './apps.ts';

/** A tool call of the service's agent. A model writes the input, so anything may be missing or wrong. */
export interface ComputerToolCall {
  /** One answer of the agent in a conversation. Permissions that are given "once" last as long. */
  turnId: string;
  conversationId: string;
  callId: string;
  toolName: string;
  input: Record<string, unknown>;
  /** A file of the service that the tool works with. */
  download?: Uint8Array;
}

/** A decision of the user during a call, which the agent is told. */
export interface ComputerApprovalRecord {
  kind: 'apps' | 'write';
  target: string;
  decision: 'once' | 'always' | 'denied';
}

export interface ComputerToolFailure {
  code: string;
  /** A sentence for the agent. */
  message: string;
  /** Which rule refused the call. */
  rule?: string;
  [detail: string]: unknown;
}

export interface ComputerToolRecord {
  /** What happened, in sentences for the agent. */
  done?: string;
  /** The user has used the computer during the call, perhaps only right after its input. */
  user_intervened?: true;
  /** The user has kept the input from being sent, or from being sent whole. */
  input_interrupted?: true;
  [detail: string]: unknown;
}

export type ComputerToolResult =
  { ok: true; result: ComputerToolRecord } | { ok: false; error: ComputerToolFailure };

/** What this computer offers to the agent. */
export interface ComputerCapability {
  mode: ComputerUseMode;
  platform: ComputerPlatform;
  /** Only present if the tools for the screen are switched off. */
  screen?: false;
  switched_off?: string[];
  [tools: string]: unknown;
}
