/*
 * Reads a response body chunk by chunk and yields the parsed `data:` lines. `eventsOf` gets each
 * chunk from `readWithin`, cuts it into lines and carries an unfinished line over to the next
 * chunk. Reading stops at the end marker, at the end of the body, after silence, or when the
 * caller leaves the loop, and each way closes the connection.
 */
import { AppError } from '../errors/app-error.ts';
import { areaLog } from '../log/area-log.ts';

const log = areaLog('SSE');

const DATA_PREFIX = 'data: ';
const END_OF_EVENTS = '[DONE]';

export interface RequestTarget {
  /** The path without the base address. */
  url: string;
  method: string;
}

/**
 * Yields the JSON events of a server-sent event stream. A stream without data for `idleLimitMs` ends as if it
 * was closed.
 */
export function readEventStream<Event>(
  response: Response,
  request: RequestTarget,
  idleLimitMs?: number,
): AsyncGenerator<Event, void> {
  // Checked outside the generator, so the error is thrown at the call and not at the first `next`.
  if (!response.body) {
    throw new AppError({
      code: ['APIClient', 'SSEBodyMissing'],
      message: 'SSE 응답 body가 없습니다',
      ...request,
    });
  }
  return eventsOf<Event>(response.body, request.url, idleLimitMs);
}

async function* eventsOf<Event>(
  body: ReadableStream<Uint8Array>,
  path: string,
  idleLimitMs?: number,
): AsyncGenerator<Event, void> {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let lastChunkAt = Date.now();
  let unfinishedLine = '';
  try {
    while (true) {
      const chunk = await readWithin(reader, idleLimitMs);
      if (chunk === 'idle') {
        const seconds = Math.round((Date.now() - lastChunkAt) / 1000);
        log.warn(`${seconds}초 동안 받은 것이 없어 연결을 닫는다: ${path.split('?')[0]}`);
        return;
      }
      if (chunk.done) return;
      lastChunkAt = Date.now();

      // `stream: true` holds back the bytes of a character that is cut off at the end of the
      // chunk.
      const lines = decoder.decode(chunk.value, { stream: true }).split('\n');
      lines[0] = unfinishedLine + lines[0];
      // The last piece has no line break yet: after `da`, the chunk `ta: 2\n` completes `data: 2`
      // and leaves an empty rest.
      unfinishedLine = lines.pop() ?? '';
      for (const line of lines) {
        if (!line.startsWith(DATA_PREFIX)) continue;
        const data = line.slice(DATA_PREFIX.length);
        if (data === END_OF_EVENTS) return;
        const event = parseEvent<Event>(data);
        // Tests the wrapper and not the value, since events such as `null` or `0` are valid.
        if (event) yield event.value;
      }
    }
  } finally {
    // Closes the connection; releasing the reader would leave it open.
    reader.cancel().catch(() => {});
    // Comes after `cancel`, which fails on a reader that was already released.
    reader.releaseLock();
  }
}

type Reader = ReadableStreamDefaultReader<Uint8Array>;

async function readWithin(
  reader: Reader,
  idleLimitMs?: number,
): Promise<Awaited<ReturnType<Reader['read']>> | 'idle'> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const chunk = reader.read();
  const idle = new Promise<'idle'>((resolve) => {
    // Without a limit this promise never settles, so the chunk alone decides the race.
    if (idleLimitMs !== undefined) timer = setTimeout(resolve, idleLimitMs, 'idle');
  });
  try {
    return await Promise.race([chunk, idle]);
  } catch (cause) {
    throw new AppError({ code: ['APIClient', 'SSERead'], message: 'SSE 연결 읽기 실패', cause });
  } finally {
    // Otherwise each chunk would leave a timer running.
    clearTimeout(timer);
  }
}

function parseEvent<Event>(data: string): { value: Event } | undefined {
  try {
    return { value: JSON.parse(data) as Event };
  } catch (error) {
    log.error('SSE 파싱 에러:', error, '데이터:', data);
    return undefined;
  }
}
