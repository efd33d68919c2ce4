import type { ComputerApprovalRecord } from '#shared/computer-use/tool-calls.ts';
import type { ObservedElement } from '../format/elements.ts';
import type { TurnCall } from '../turn-call.ts';

/** Written by a model, so anything may be missing or wrong. */
export type ToolInput = Record<string, unknown>;

/** Describes an application's windows to the agent. */
export interface ComputerObservation {
  app: string;
  window_title: string | null;
  elements: ObservedElement[];
  elements_total: number;
  text?: string;
  text_note?: string;
}

export interface Screenshot {
  image: { media_type: 'image/png'; data: string };
  width: number;
  height: number;
  display_id: number;
  windows: { app: string; title: string }[];
}

export interface LookResult {
  observation: ComputerObservation;
  notes: string[];
  ocr: string;
  shot: Screenshot | null;
}

export interface LookRequest {
  /** Opened, or brought to the front, before the look. */
  app?: string;
  image: boolean;
}

/** Identifies an action by `key`, and describes it for messages. */
export interface ActionSubject {
  key: string;
  label: string;
  action: string;
  app: string;
}

/** Reads and controls desktop applications. Refusals and failures are `ComputerToolError`s. */
export interface ScreenExecutor {
  look(call: TurnCall, request: LookRequest): Promise<LookResult>;
  /** Each action returns a sentence that says what was done. */
  click(call: TurnCall, input: ToolInput): Promise<string>;
  typeText(call: TurnCall, input: ToolInput): Promise<string>;
  key(call: TurnCall, input: ToolInput): Promise<string>;
  scroll(call: TurnCall, input: ToolInput): Promise<string>;
  requestLogin(
    call: TurnCall,
    request: { app?: string; reason: string },
  ): Promise<{ how: 'detected' | 'confirmed'; observation: ComputerObservation }>;
  subject(turnId: string, toolName: string, input: ToolInput): ActionSubject;
  markTurn(turnId: string): void;
  takeCallRecords(): { notes: string[]; approvals: ComputerApprovalRecord[] };
  /** After a tool for Office documents has failed, its work must not be done by clicks and keys instead. */
  holdOffice(turnId: string, why: string): void;
  /** Forgets what is known about the turn. Other turns are not affected. */
  reset(turnId: string): void;
}
