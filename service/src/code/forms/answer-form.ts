import type { ToolCall } from '../dialogue.ts';

/** Sends one event of a stream, once the reader has taken in those before. */
export type Send = (data: string, event?: string) => Promise<void>;

/** How an answer is told, piece by piece. */
export interface AnswerForm {
  begin(inputTokens: number): Promise<void>;
  say(text: string): Promise<void>;
  think(text: string): Promise<void>;
  call(call: ToolCall): Promise<void>;
  end(totals: { inputTokens: number; outputTokens: number; calls: number }): Promise<void>;
}
