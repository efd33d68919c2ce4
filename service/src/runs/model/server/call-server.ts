import { setTimeout as delay } from 'node:timers/promises';
import { createOpenAICompatible } from '@ai-sdk/openai-compatible';
import { patientFetch } from '../../../http/patient-fetch.ts';
import type { ModelSettings } from '../../../settings/model-settings.ts';
import { ModelFailed, ToolsRefused } from './failures.ts';
import { mendPrompt } from './mend-prompt.ts';
import type { AnswerPart, Options } from './types.ts';

const MAX_TRIES = 3;
const MAX_WAIT_MS = 60_000;

export type Call = Omit<Options, 'abortSignal'>;

/** Asks again while the server is busy, and where it says what it can't read, unless a part of the answer has come already. */
export async function* callServer(
  settings: ModelSettings,
  name: string,
  call: Call,
  signal: AbortSignal,
): AsyncGenerator<AnswerPart> {
  const { url: baseURL, key: apiKey } = settings;
  const provider = createOpenAICompatible({ name: 'model', baseURL, apiKey, fetch: patientFetch });
  const model = provider.chatModel(name);
  let tries = 0;
  for (;;) {
    let hasBegun = false;
    try {
      const { stream } = await model.doStream({ ...call, abortSignal: signal });
      for await (const part of stream) {
        if (part.type === 'error') throw part.error;
        hasBegun ||= part.type === 'text-delta' || part.type === 'tool-call';
        yield part;
      }
      return;
    } catch (error) {
      signal.throwIfAborted();
      const { isRetryable = true, responseHeaders, message = `${error}` } = error as ServerError;
      if (!hasBegun && mendPrompt(call.prompt, message, !isRetryable)) continue;
      if (!isRetryable && /support (tool|function)|tool choice requires/i.test(message))
        throw new ToolsRefused();
      tries++;
      const waitMs = Number(responseHeaders?.['retry-after']) * 1000 || 500 * 2 ** tries;
      if (hasBegun || !isRetryable || tries === MAX_TRIES || waitMs > MAX_WAIT_MS)
        throw failureOf(error as ServerError, message, settings);
      await delay(waitMs, undefined, { signal });
    }
  }
}

interface ServerError {
  isRetryable?: boolean;
  /** None where the connection failed. */
  statusCode?: number;
  responseHeaders?: Record<string, string>;
  message?: string;
}

function failureOf(error: ServerError, message: string, { url, key }: ModelSettings): ModelFailed {
  // What a server says in the middle of an answer is no Error.
  const isSaid = Number(error.statusCode) >= 400 || !(error instanceof Error);
  if (!isSaid) return new ModelFailed('disconnected', new URL(url).host);
  return new ModelFailed('refused', key ? message.replaceAll(key, '…') : message);
}
