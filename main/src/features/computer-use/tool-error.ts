import type { ComputerToolFailure } from '#shared/computer-use/tool-calls.ts';
import { messageOf } from '#shared/errors/describe-error.ts';

/** Refuses a tool call, or says why it failed. The message is a sentence for the agent. */
export class ComputerToolError extends Error {
  readonly code: string;
  readonly extra: Record<string, unknown>;

  constructor(code: string, message: string, extra: Record<string, unknown> = {}) {
    super(message);
    this.name = 'ComputerToolError';
    this.code = code;
    this.extra = extra;
  }

  get failure(): ComputerToolFailure {
    return { code: this.code, message: this.message, ...this.extra };
  }
}

export function toolError(code: string, message: string, extra: Record<string, unknown> = {}) {
  return { ok: false as const, error: { code, message, ...extra } };
}

/** The result of a tool that has failed unexpectedly. */
export function unexpectedError(error: unknown, extra?: Record<string, unknown>) {
  return toolError('failed', `실행기 오류: ${messageOf(error).slice(0, 300)}`, extra);
}
