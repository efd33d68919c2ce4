import { setTimeout as delay } from 'node:timers/promises';
import type { OpenCodeClient } from '@opencode/client';
import type { CodeAgentEvent } from '#shared/code/events.ts';
import { SUMMARY_LENGTH } from './agent-events.ts';

const READ_EVERY_MS = 400;

interface RunningCommandsOptions {
  client: OpenCodeClient;
  /** The folder of the sessions. */
  directory: string;
  /** Called with the end of what a command has printed, whenever there is more, and when one in the background ends. */
  onEvent(sessionId: string, event: CodeAgentEvent): void;
}

interface RunningCommand {
  sessionId: string;
  shellId: string;
  printed: string;
  isInBackground: boolean;
}

/**
 * Follows what the agent's commands print while they run: the server tells it only when they have ended, and of those in
 * the background only to the agent.
 */
export class RunningCommands {
  readonly #options: RunningCommandsOptions;
  /** By the id of the tool call. */
  readonly #running = new Map<string, RunningCommand>();
  /** How shells have ended. A short command may do so before the server moves it to the background. */
  readonly #exits = new Map<string, number | undefined>();

  constructor(options: RunningCommandsOptions) {
    this.#options = options;
  }

  get(toolCallId: string): Pick<RunningCommand, 'printed' | 'isInBackground'> | undefined {
    return this.#running.get(toolCallId);
  }

  /** Follows the command until it ends, or the server no longer knows it. */
  async follow(sessionId: string, toolCallId: string, shellId: string): Promise<void> {
    if (this.#running.has(toolCallId)) return;
    const command = { sessionId, shellId, printed: '', isInBackground: false };
    this.#running.set(toolCallId, command);
    while (this.#running.has(toolCallId)) {
      const text = await this.#read(shellId).catch(() => undefined);
      if (text === undefined) this.end(toolCallId);
      // It may have ended meanwhile.
      if (!this.#running.has(toolCallId)) return;
      if (text !== undefined && text !== command.printed) {
        command.printed = text;
        this.#options.onEvent(sessionId, { type: 'tool_output', toolCallId, text });
      }
      await delay(READ_EVERY_MS, undefined, { ref: false });
    }
  }

  moveToBackground(toolCallId: string): void {
    const command = this.#running.get(toolCallId);
    if (!command) return;
    command.isInBackground = true;
    if (this.#exits.has(command.shellId)) void this.#finish(toolCallId, command);
  }

  /** To be called when a shell has ended, whoever has started it. */
  noteExit(shellId: string, exit: number | undefined): void {
    this.#exits.set(shellId, exit);
    for (const [toolCallId, command] of this.#running)
      if (command.shellId === shellId && command.isInBackground) void this.#finish(toolCallId, command);
  }

  end(toolCallId: string): void {
    this.#running.delete(toolCallId);
  }

  endAll(): void {
    this.#running.clear();
  }

  async #finish(toolCallId: string, { sessionId, shellId, printed }: RunningCommand): Promise<void> {
    const summary = await this.#read(shellId).catch(() => printed);
    if (!this.#running.delete(toolCallId)) return;
    const ok = this.#exits.get(shellId) === 0;
    this.#options.onEvent(sessionId, { type: 'tool_finished', toolCallId, ok, summary });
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
