/** Until an answer begins; how long the rest of it takes is a matter of its size. */
const SILENCE_LIMIT_MS = 30_000;

/** Between further tries: a service that starts again is back before anybody has read that it was away. */
const PAUSES_MS = [1000, 3000];

/** Fetches what the service shows of a document, or a part of it. Waits for no answer that never comes. */
export async function fetchRendering(url: string, init: RequestInit = {}): Promise<Response> {
  for (const pauseMs of PAUSES_MS) {
    const answer = await untilItBegins(url, init);
    if (answer.status < 500) return answer;
    await new Promise((resolve) => setTimeout(resolve, pauseMs));
    init.signal?.throwIfAborted();
  }
  return untilItBegins(url, init);
}

async function untilItBegins(url: string, init: RequestInit): Promise<Response> {
  const silence = new AbortController();
  const timer = setTimeout(
    () => silence.abort(new Error('문서 서버가 응답하지 않습니다.')),
    SILENCE_LIMIT_MS,
  );
  const signal = init.signal ? AbortSignal.any([init.signal, silence.signal]) : silence.signal;
  try {
    return await fetch(toProxyUrl(url), { ...init, signal });
  } finally {
    clearTimeout(timer);
  }
}

/** Through which a page reads a file of another origin; what the page holds itself needs no way around. */
function toProxyUrl(url: string): string {
  return /^(?:blob|data):/.test(url) ? url : `./proxy?url=${encodeURIComponent(url)}`;
}
