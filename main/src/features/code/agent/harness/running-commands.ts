import { setTimeout as delay } from 'node:timers/promises';
import type { OpenCodeClient } from '@opencode/client';
import { SUMMARY_LENGTH } from './agent-events.ts';

const READ_EVERY_MS = 400;

interface RunningCommandsOptions {
  client: OpenCodeClient;
  /** The folder of the sessions. */
  directory: string;
  /** Called with the end of what a command has printed, whenever there is more. */
  onOutput(sessionId: string, toolCallId: string, text: string): void;
}

/** Follows what the agent's commands print while they run: the server tells it only when they have ended. */
export class RunningCommands {
  readonly #options: RunningCommandsOptions;
  /** What each running command has printed, by the id of its tool call. */
  readonly #printed = new Map<string, string>();

  constructor(options: RunningCommandsOptions) {
    this.#options = options;
  }

  outputOf(toolCallId: string): string | undefined {
    return this.#printed.get(toolCallId);
  }

  /** Follows the command until `end` is called, or the server no longer knows it. */
  async follow(sessionId: string, toolCallId: string, shellId: string): Promise<void> {
    if (this.#printed.has(toolCallId)) return;
    this.#printed.set(toolCallId, '');
    while (this.#printed.has(toolCallId)) {
      const text = await this.#read(shellId).catch(() => undefined);
      if (text === undefined) this.end(toolCallId);
      // It may have ended meanwhile.
      if (!this.#printed.has(toolCallId)) return;
      if (text !== undefined && text !== this.#printed.get(toolCallId)) {
        this.#printed.set(toolCallId, text);
        this.#options.onOutput(sessionId, toolCallId, text);
      }
      await delay(READ_EVERY_MS, undefined, { ref: false });
    }
  }

  end(toolCallId: string): void {
    this.#printed.delete(toolCallId);
  }

  endAll(): void {
    this.#printed.clear();
  }

  async #read(id: string): Promise<string> {
    const { client, directory } = this.#options;
    const place = { id, location: { directory } };
    const { data: all } = await client.shell.output({ ...place, cursor: 0, limit: 1 });
    const start = Math.max(0, all.size - SUMMARY_LENGTH);
    const { data: end } = await client.shell.output({ ...place, cursor: start, limit: SUMMARY_LENGTH });
    // Begins with a whole line.
    return start > 0 ? end.output.replace(/^[^\n]*\n/, '') : end.output;
  }
}
