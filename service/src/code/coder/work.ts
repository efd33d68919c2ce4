import type { ToolCall, ToolResult, Turn } from '../dialogue.ts';
import type { CoderTexts } from './texts.ts';

/** What an answer consists of. */
export type Piece =
  | { kind: 'say' | 'think'; text: string }
  | { kind: 'wait'; milliseconds: number }
  | { kind: 'call'; call: Omit<ToolCall, 'id'> };

/**
 * How a wish is carried out, from its beginning to what is said at the end. Each answer is one part of it, so it is
 * gone through again from the start, with the results that have come back since.
 */
export type Work = Generator<Piece[], string, ToolResult[]>;

/** What a work may know. */
export interface Situation {
  texts: CoderTexts;
  /** What was asked for and done before, oldest first. */
  earlier: readonly Turn[];
  /** The folder in which the agent works. */
  folder: string;
  /** The agent was told how to show a page to the user. */
  canShowPages: boolean;
}

/** The user did not want a step. */
export class Refusal extends Error {}

export function* callTools(...calls: Omit<ToolCall, 'id'>[]): Generator<Piece[], ToolResult[], ToolResult[]> {
  const results = yield calls.map((call) => ({ kind: 'call', call }));
  if (results.some(({ error }) => error === 'permission.rejected')) throw new Refusal();
  return results;
}

export function* callTool(
  name: string,
  input: ToolCall['input'],
): Generator<Piece[], ToolResult, ToolResult[]> {
  const [result] = yield* callTools({ name, input });
  return result as ToolResult;
}
