import { once } from 'node:events';
import http, { type IncomingMessage } from 'node:http';
import https from 'node:https';
import { Readable } from 'node:stream';
import type { ProxiedConnections } from './proxied-connections.ts';

const MOST_REDIRECTS = 20;
const WITHOUT_BODY: readonly unknown[] = [204, 205, 304];

interface FetchOptions {
  method?: string;
  headers?: Record<string, string>;
  signal?: AbortSignal;
  /** Default: "follow", for requests that only read. */
  redirect?: 'follow' | 'error';
}

export type ProxiedFetch = (url: string, options?: FetchOptions) => Promise<Response>;

/**
 * Like `fetch` of Node.js, which knows no proxies of the system. That of Electron does, but it shows no address after a
 * redirect, and keeps back cookies of another server. `check` fails for addresses that must not be asked, and hears of
 * every redirect.
 */
export function createProxiedFetch(
  connections: ProxiedConnections,
  check?: (url: string) => Promise<void>,
): ProxiedFetch {
  return async (address, { redirect = 'follow', ...options } = {}) => {
    let url = address;
    for (let count = 0; count <= MOST_REDIRECTS; count++) {
      await check?.(url);
      const answer = await connections.send(url, async (agent) => {
        const { request } = url.startsWith('https:') ? https : http;
        const [response] = await once(request(url, { ...options, agent }).end(), 'response');
        return response as IncomingMessage;
      });
      const { statusCode = 0, headers } = answer;
      const target = statusCode >= 300 && statusCode < 400 && headers.location;
      if (!target) return toResponse(answer, url);
      answer.destroy();
      if (redirect === 'error') break;
      url = new URL(target, url).href;
    }
    throw new TypeError('Redirected elsewhere');
  };
}

function toResponse(answer: IncomingMessage, url: string): Response {
  const { statusCode = 0, headersDistinct } = answer;
  const headers = Object.entries(headersDistinct).flatMap(([name, values = []]) =>
    values.map((value): [string, string] => [name, value]),
  );
  const body = WITHOUT_BODY.includes(statusCode) ? null : (Readable.toWeb(answer) as ReadableStream);
  const response = new Response(body, { status: statusCode, headers });
  return Object.defineProperty(response, 'url', { value: url });
}
