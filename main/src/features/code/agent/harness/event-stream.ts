/** The server sends a sign of life every quarter of a minute. */
const LONGEST_SILENCE_MS = 40_000;

/**
 * Hands on each `data:` line of a stream of server-sent events, until it ends. Fails when it breaks or falls silent.
 */
export async function readEventStream(
  open: (signal: AbortSignal) => Promise<Response>,
  { signal, onOpen, onData }: { signal: AbortSignal; onOpen(): void; onData(text: string): void },
): Promise<void> {
  const silence = new AbortController();
  const startWaiting = () =>
    setTimeout(() => silence.abort(new Error('The event stream fell silent')), LONGEST_SILENCE_MS).unref();
  let waiting = startWaiting();
  try {
    const { ok, status, body } = await open(AbortSignal.any([signal, silence.signal]));
    if (!ok || !body) throw new Error(`The event stream was refused: ${status}`);
    onOpen();
    let rest = '';
    for await (const text of body.pipeThrough(new TextDecoderStream())) {
      clearTimeout(waiting);
      waiting = startWaiting();
      const lines = (rest + text).split('\n');
      rest = lines.pop() ?? '';
      for (const line of lines) if (line.startsWith('data: ')) onData(line.slice(6).trimEnd());
    }
  } finally {
    clearTimeout(waiting);
  }
}
