import { z } from 'zod';
import { Language } from './accounts.ts';
import { Artifact } from './artifacts.ts';
import { Activity, AskUser, Citation, Message } from './conversations.ts';

export const RunRequest = z.object({
  content: z.string().trim().min(1),
  selected_content: z.string().optional(),
  model: z.string().optional(),
  /** Documents to look in; none means all of the project. */
  files: z.array(z.number().int()),
  images: z.array(z.string()),
  /** How to answer, in words to the agent: what a quick action stands for. No part of the question. */
  instructions: z.string().optional(),
  /** Whether the client can open canvases. Others get drafts as files. */
  shows_canvases: z.boolean().optional(),
  /** A `CanvasContext`, and whatever else the client keeps with it. */
  canvas_context: z.record(z.string(), z.unknown()).optional(),
  /** What the user's machine offers, by family of tools. */
  client_tools: z.record(z.string(), z.unknown()),
  language: Language,
});
export type RunRequest = z.infer<typeof RunRequest>;

/** A tool that runs on the user's machine. The run goes on when its result is reported. */
export const ToolCall = z.object({
  task_id: z.string(),
  conversation_id: z.number().int(),
  call_id: z.string(),
  tool_name: z.string(),
  input: z.record(z.string(), z.unknown()),
  /** Where a file that the tool works with is fetched. */
  download: z.string().optional(),
});
export type ToolCall = z.infer<typeof ToolCall>;

/** How a tool call stands: it goes on, perhaps until the user decides something, or is over. */
export const ToolCallReport = z.union([
  z.object({ status: z.enum(['running', 'awaiting_user']), reason: z.string().optional() }),
  z.object({ result: z.looseObject({ ok: z.boolean() }) }),
]);
export type ToolCallReport = z.infer<typeof ToolCallReport>;

/** A run that asked the user something is over as `awaiting_user`: the reply begins the next. */
export const TaskStatus = z.enum([
  'running',
  'canceling',
  'completed',
  'awaiting_user',
  'failed',
  'canceled',
]);
export type TaskStatus = z.infer<typeof TaskStatus>;

export const Task = z.object({
  task_id: z.string(),
  status: TaskStatus,
  kind: z.string(),
  canvas_id: z.number().int().nullable(),
  error: z.string().optional(),
  completed_at: z.string().nullable(),
});
export type Task = z.infer<typeof Task>;

export const ActiveTaskAnswer = z.object({ task: Task.nullable() });
export type ActiveTaskAnswer = z.infer<typeof ActiveTaskAnswer>;

export const RunEvent = z.discriminatedUnion('type', [
  z.object({ type: z.literal('run_started'), task_id: z.string() }),
  Activity.extend({ type: z.literal('activity') }),
  z.object({ type: z.literal('delta'), content: z.string() }),
  z.object({ type: z.literal('citations'), search_results: z.array(Citation) }),
  z.object({ type: z.literal('artifacts'), artifacts: z.array(Artifact) }),
  z.object({ type: z.literal('ask_user'), ask_user: AskUser }),
  ToolCall.extend({ type: z.literal('tool_call') }),
  z.object({ type: z.literal('canvas_start'), canvas_id: z.number().int(), title: z.string() }),
  z.object({ type: z.literal('canvas_delta'), canvas_id: z.number().int(), delta: z.string() }),
  z.object({
    type: z.literal('canvas_end'),
    canvas_id: z.number().int(),
    content: z.string(),
    revision: z.number().int(),
    version: z.number().int(),
  }),
  z.object({
    type: z.literal('canvas_revise'),
    canvas_id: z.number().int(),
    mode: z.enum(['patch', 'replace']),
    /** The place to be changed is gone. */
    out_of_range: z.boolean().optional(),
    content: z.string().optional(),
    revision: z.number().int(),
    version: z.number().int(),
  }),
  z.object({ type: z.literal('canvas_revise_error'), code: z.string() }),
  z.object({ type: z.literal('error'), error_type: z.string(), message: z.string() }),
  z.object({ type: z.literal('completed'), message: Message }),
]);
export type RunEvent = z.infer<typeof RunEvent>;
