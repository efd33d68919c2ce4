import { randomUUID } from 'node:crypto';
import { setTimeout as delay } from 'node:timers/promises';
import type { Activity } from '#shared/service-api/conversations.ts';
import type { RunEvent } from '#shared/service-api/runs.ts';
import type { SearchResponse } from '#shared/service-api/tool-responses.ts';
import type { AnswerThreads } from '../answers/answer-threads.ts';
import type { Paragraph } from '../answers/find-in-text.ts';
import type { StoredDocument } from '../documents/document-store.ts';
import type { ResponseStore } from '../tool-responses/response-store.ts';
import type { ProjectFiles } from './project-files.ts';
import { StepFailed } from './step-failed.ts';
import { type ActTexts, type FailureName, shortened } from './texts.ts';
import type { ToolCalls, ToolResult } from './tool-calls.ts';

/** The steps of a command, which yield what its client is told meanwhile. */
export type Events<Result> = AsyncGenerator<RunEvent, Result>;

/** Far more than any sensible command needs: stops a command that goes in circles. */
const MAX_CALLS = 80;
const MAX_WORK_MS = 10 * 60_000;

/** Repeated calls of these tools are shown to the user as a single step. */
const repeated = /^(?:browser_snapshot|computer_ax_tree|computer_request_apps)$/;

export interface ToolsOptions {
  toolCalls: ToolCalls;
  index: AnswerThreads;
  responses: ResponseStore;
  taskId: string;
  conversationId: number;
  texts: ActTexts;
  /** The pause before a page or window is read again for something that has not appeared yet. */
  lookAgainMs: number;
  /** Not counting the time in which the user decides. */
  maxWorkMs?: number;
  signal: AbortSignal;
}

/** Calls the tools of the user's machine for one run, within its limits, and collects what its answer will say. */
export class Tools {
  readonly texts: ActTexts;
  /** Sentences for the answer: what was done, and what was read. */
  readonly done: string[] = [];
  readonly answers: string[] = [];
  /** The question that an application shows at the moment, and the buttons that answer it. */
  openQuestion: { text: string; replies: string[] } | undefined;
  /** The part of the command that the next calls are for, where it has several. */
  part: Activity['step'];
  /** The page does not contain what the user asked about. */
  isAnswerMissing = false;
  readonly #options: ToolsOptions;
  readonly #startedAt = performance.now();
  #userMs = 0;
  #step: Activity | undefined;
  #count = 0;

  constructor(options: ToolsOptions) {
    this.#options = options;
    this.texts = options.texts;
  }

  /** `detail` is shown to the user beside the name of the step. */
  async *call(tool_name: string, input: Record<string, unknown>, detail?: string): Events<ToolResult> {
    const { toolCalls, responses, taskId, conversationId, texts, signal } = this.#options;
    const { maxWorkMs = MAX_WORK_MS } = this.#options;
    const workMs = performance.now() - this.#startedAt - this.#userMs;
    if (++this.#count > MAX_CALLS || workMs > maxWorkMs) throw new StepFailed(texts.tooLong);

    const { id, result, userMs } = toolCalls.begin(taskId, signal);
    const isSameStep = tool_name === this.#step?.tool && this.part === this.#step.step;
    const isRepeated = repeated.test(tool_name) && isSameStep;
    const stepId = (isRepeated && this.#step?.id) || id;
    const step = { id: stepId, tool: tool_name, ...(detail && { detail }), step: this.part };
    this.#step = { ...step, status: 'running' };
    yield { type: 'activity', ...this.#step };
    yield {
      type: 'tool_call',
      task_id: taskId,
      conversation_id: conversationId,
      call_id: id,
      tool_name,
      input,
    };
    const answer = await result;
    this.#userMs += userMs();
    const response = responses.keep(conversationId, stepId, answer);
    this.#step = { ...step, status: answer.ok ? 'completed' : 'failed', response };
    yield { type: 'activity', ...this.#step };
    return answer;
  }

  /** Adds a failed step for the part of the command that could not be done, if all calls for it have succeeded. */
  *showFailure(part: string): Generator<RunEvent> {
    if (this.#step?.status !== 'completed') return;
    const step = { id: randomUUID(), tool: 'generic', detail: shortened(part), step: this.part };
    yield { type: 'activity', ...step, status: 'failed' };
  }

  /** Looks for files among the documents, which takes no tool of the user's machine. */
  async *findFiles(words: string, files: ProjectFiles): Events<StoredDocument[]> {
    const { responses, conversationId, signal } = this.#options;
    const step = { id: randomUUID(), tool: 'find_paths', detail: words, step: this.part };
    yield { type: 'activity', ...step, status: 'running' };
    const found = await files.find(words, signal);
    const response: SearchResponse = {
      queries: [words],
      target: 'paths',
      condition: 'all',
      matched: found.length,
      paths: found.map(({ filename }) => filename),
    };
    const kept = responses.keep(conversationId, step.id, response);
    yield { type: 'activity', ...step, status: 'completed', response: kept };
    return found;
  }

  /** Says why a call failed, by the first of the codes that has a text. */
  explain(...codes: readonly string[]): string {
    const { failures } = this.texts;
    const known = codes.find((code): code is FailureName => Object.hasOwn(failures, code));
    return failures[known ?? 'other'];
  }

  /** Finds the passages of a page or window that answer a question. */
  findInText(question: string, paragraphs: readonly Paragraph[]): Promise<string[]> {
    const { index, signal } = this.#options;
    return index.findInText(question, paragraphs, signal);
  }

  reportDone(text: string): void {
    this.done.push(text);
  }

  reportAnswer(text: string): void {
    this.answers.push(text);
  }

  reportMissing(text: string): void {
    this.isAnswerMissing = true;
    this.answers.push(text);
  }

  async pause(): Promise<void> {
    const { lookAgainMs, signal } = this.#options;
    await delay(lookAgainMs, undefined, { signal });
  }
}
