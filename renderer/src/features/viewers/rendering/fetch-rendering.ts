/** The limit until the response begins. The rest depends on its size. */
const SILENCE_LIMIT_MS = 30_000;

/** The pauses between attempts, so that a restart of the service isn't noticed. */
const PAUSES_MS = [1000, 3000];

/** Fetches the rendering of a document or a part of it, with a time limit. */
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

/** The address by which a page can read a file of another origin. Data that the page itself holds needs none. */
function toProxyUrl(url: string): string {
  return /^(?:blob|data):/.test(url) ? url : `./proxy?url=${encodeURIComponent(url)}`;
}
