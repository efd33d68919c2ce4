import { setTimeout as delay } from 'node:timers/promises';
import { createOpenAICompatible } from '@ai-sdk/openai-compatible';
import { patientFetch } from '../../../http/patient-fetch.ts';
import type { ModelSettings } from '../../../settings/model-settings.ts';
import { ModelFailed, ToolsRefused } from './failures.ts';
import { mendPrompt } from './mend-prompt.ts';
import type { AnswerPart, Options } from './types.ts';

const MAX_TRIES = 3;
const MAX_WAIT_MS = 60_000;
/** Of what a server says that answers otherwise than others do. */
const MAX_WORDS = 500;
/** As they put it: "gemma3 does not support tools", "tools param requires --jinja flag", "`tool calling` is not supported". */
const REFUSES_TOOLS =
  /support(?:s|ed)? (?:tool|function)|(?:tool|function)s?\b.*\b(?:not supported|requires|not enabled)/i;

export type Call = Omit<Options, 'abortSignal'>;

/** Asks again while the server is busy, and where it says what it can't read, unless a part of the answer has come already. */
export async function* callServer(
  settings: ModelSettings,
  name: string,
  call: Call,
  signal: AbortSignal,
): AsyncGenerator<AnswerPart> {
  const { url: baseURL, key: apiKey } = settings;
  const server = { name: 'model', baseURL, apiKey, fetch: patientFetch };
  let includeUsage = true;
  let tries = 0;
  for (;;) {
    let hasBegun = false;
    try {
      const model = createOpenAICompatible({ ...server, includeUsage }).chatModel(name);
      const { stream } = await model.doStream({ ...call, abortSignal: signal });
      for await (const part of stream) {
        if (part.type === 'error') throw part.error;
        hasBegun ||= part.type === 'text-delta' || part.type === 'tool-call';
        yield part;
      }
      return;
    } catch (error) {
      signal.throwIfAborted();
      const { isRetryable = true, responseHeaders } = error as ServerError;
      const said = wordsOf(error as ServerError);
      if (includeUsage && /stream_options/.test(said)) {
        includeUsage = false;
        continue;
      }
      if (!hasBegun && mendPrompt(call.prompt, said, !isRetryable)) continue;
      if (!hasBegun && call.tools && REFUSES_TOOLS.test(said)) throw new ToolsRefused();
      tries++;
      const waitMs = Number(responseHeaders?.['retry-after']) * 1000 || 500 * 2 ** tries;
      if (hasBegun || !isRetryable || tries === MAX_TRIES || waitMs > MAX_WAIT_MS)
        throw failureOf(error as ServerError, said, settings);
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
  responseBody?: string;
}

/** The message of the error, where it is what the server said. */
function wordsOf({ message = '', responseBody = '' }: ServerError): string {
  const isQuoted = !responseBody || responseBody.includes(JSON.stringify(message).slice(1, -1));
  return isQuoted ? message : responseBody.slice(0, MAX_WORDS);
}

function failureOf(error: ServerError, said: string, { url, key }: ModelSettings): ModelFailed {
  // What a server says in the middle of an answer is no Error.
  const isSaid = Number(error.statusCode) >= 400 || !(error instanceof Error);
  if (!isSaid) return new ModelFailed('disconnected', new URL(url).host);
  return new ModelFailed('refused', key ? said.replaceAll(key, '…') : said);
}
