import { z } from 'zod';
import { areaLog } from '#shared/log/area-log.ts';
import type { RunEvent } from '#shared/service-api/runs.ts';
import { StepFailed } from '../../../acting/step-failed.ts';
import type { ToolCall, ToolOffer, ToolResults } from '../server/types.ts';
import type { Tool } from './tool.ts';

const log = areaLog('ANSWERS');

/** Runs what a model calls, with input that was checked. */
export class Toolbox {
  readonly #tools: ReadonlyMap<string, Tool>;
  readonly #signal: AbortSignal;
  /** The tools as a model hears of them. */
  readonly offers: ToolOffer[];

  constructor(tools: Record<string, Tool>, signal: AbortSignal) {
    this.#tools = new Map(Object.entries(tools));
    this.#signal = signal;
    this.offers = [...this.#tools].map(([name, { description, input }]) => {
      const { $schema: _, ...inputSchema } = z.toJSONSchema(input, { io: 'input' });
      return { type: 'function', name, description, inputSchema: inputSchema as object };
    });
  }

  /** One call after the other: the user's browser and desktop do one thing at a time. Ends with a question to the user. */
  async *use(
    calls: readonly ToolCall[],
  ): AsyncGenerator<RunEvent, { results: ToolResults; isWaiting: boolean }> {
    const results: ToolResults = [];
    for (const { toolCallId, toolName, input } of calls) {
      const tool = this.#tools.get(toolName);
      const value = yield* this.#run(tool, input);
      results.push({ type: 'tool-result', toolCallId, toolName, output: { type: 'text', value } });
      if (tool?.endsAnswer) return { results, isWaiting: true };
    }
    return { results, isWaiting: false };
  }

  async *#run(tool: Tool | undefined, input: unknown): ReturnType<Tool['run']> {
    if (!tool) return 'There is no such tool.';
    const checked = tool.input.safeParse(input);
    if (!checked.success) return `The input is wrong: ${z.prettifyError(checked.error)}`;
    try {
      return yield* tool.run(checked.data as never);
    } catch (error) {
      if (error instanceof StepFailed) return error.message;
      this.#signal.throwIfAborted();
      // The answer may do without it.
      log.error('A tool of a model failed:', error);
      return 'The tool failed, and will again. Try another way.';
    }
  }
}
