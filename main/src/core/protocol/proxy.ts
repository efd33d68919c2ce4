import { areaLog } from '#shared/log/area-log.ts';
import { remoteFileCsp } from './security-policy.ts';
import { withoutQuery } from './without-query.ts';

const log = areaLog('AppProtocolService');

const REQUEST_HEADERS = ['range', 'if-none-match', 'if-modified-since'];
const RESPONSE_HEADERS = [
  'content-type',
  'content-length',
  'accept-ranges',
  'content-range',
  'etag',
  'last-modified',
  'cache-control',
];
const NULL_BODY_STATUSES = new Set([204, 205, 304]);
const LOGGED_BODY_CHARS = 2000;

export interface ProxyOptions {
  fetch: (url: string, init: RequestInit) => Promise<Response>;
}

/**
 * Fetches a remote file for a page, which CORS would forbid, and supports range requests. When the page
 * cancels, the body stream cancels the remote request.
 */
export async function getProxyResponse(
  url: URL,
  requestHeaders: Headers,
  { fetch }: ProxyOptions,
): Promise<Response> {
  const remoteUrl = remoteUrlOf(url);
  if (!remoteUrl) return new Response('Bad Request (From AppProtocolService)', { status: 400 });

  // Query strings of storage addresses contain signatures and must not be logged.
  const target = withoutQuery(remoteUrl);
  try {
    // `fetch` decompresses the body, so length and ranges of a compressed answer would not match.
    const headers = { ...pick(requestHeaders, REQUEST_HEADERS), 'accept-encoding': 'identity' };
    const answer = await fetch(remoteUrl, { headers, credentials: 'omit' });
    if (answer.status !== 200 && answer.status !== 206) await warnOfStatus(target, answer);
    return new Response(NULL_BODY_STATUSES.has(answer.status) ? null : answer.body, {
      status: answer.status,
      headers: pageHeadersOf(answer.headers),
    });
  } catch (error) {
    log.error('프록시 요청 실패', { target }, error);
    return new Response('프록시 요청 실패 (From AppProtocolService)', { status: 500 });
  }
}

function remoteUrlOf(url: URL): string | null {
  const remoteUrl = URL.parse(url.searchParams.get('url') ?? '');
  return remoteUrl && /^https?:$/.test(remoteUrl.protocol) ? remoteUrl.href : null;
}

function pageHeadersOf(remote: Headers): Record<string, string> {
  const headers = pick(remote, RESPONSE_HEADERS);
  if (remote.has('content-encoding')) delete headers['content-length'];
  // The answer has the origin of the pages, so a remote script would run with their rights.
  if (/script/i.test(headers['content-type'] ?? '')) headers['content-type'] = 'text/plain';
  return { ...headers, 'content-security-policy': remoteFileCsp, 'x-content-type-options': 'nosniff' };
}

function pick(headers: Headers, names: readonly string[]): Record<string, string> {
  return Object.fromEntries(
    names.flatMap((name) => (headers.has(name) ? [[name, headers.get(name) as string]] : [])),
  );
}

async function warnOfStatus(target: string, answer: Response): Promise<void> {
  log.warn('[PROXY] Upstream non-OK', {
    target,
    status: answer.status,
    contentType: answer.headers.get('content-type'),
    contentRange: answer.headers.get('content-range'),
    body: await startOfText(answer.clone()),
  });
}

async function startOfText({ body }: Response): Promise<string> {
  if (!body) return '';
  let text = '';
  for await (const chunk of body.pipeThrough(new TextDecoderStream())) {
    text += chunk;
    if (text.length >= LOGGED_BODY_CHARS) break;
  }
  return text.slice(0, LOGGED_BODY_CHARS);
}
