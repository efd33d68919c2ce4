import { OpenCode, type OpenCodeClient, type OpenCodeEvent } from '@opencode/client';

/** The server sends a keep-alive line every 15 seconds. */
const LONGEST_SILENCE_MS = 40_000;

/** A client of an agent server, which listens on this machine only and requires a password. */
export function createServerClient(baseUrl: string, password: string): OpenCodeClient {
  const credentials = Buffer.from(`opencode:${password}`).toString('base64');
  return OpenCode.make({ baseUrl, headers: { authorization: `Basic ${credentials}` } });
}

/** Yields the server's events until the stream ends. Fails if nothing arrives for too long, as when the server hangs. */
export async function* readEvents(
  client: OpenCodeClient,
  signal: AbortSignal,
): AsyncGenerator<OpenCodeEvent> {
  const silence = new AbortController();
  const timer = setTimeout(() => silence.abort(), LONGEST_SILENCE_MS);
  try {
    yield* client.event.subscribe({
      signal: AbortSignal.any([signal, silence.signal]),
      onActivity: () => timer.refresh(),
    });
  } finally {
    clearTimeout(timer);
  }
  if (silence.signal.aborted) throw new Error('The agent server sends nothing');
}
