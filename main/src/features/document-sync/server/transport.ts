import type { FetchFunction } from '#shared/http/api-client.ts';
import { Reauthentication } from '#shared/http/reauthentication.ts';

export interface TransportRequest {
  method: 'GET' | 'POST';
  url: string;
  body?: unknown;
}

export interface TransportResponse {
  status: number;
  /** Null when there is none. */
  body: unknown;
}

export interface DocSyncHttpTransport {
  request(request: TransportRequest, signal?: AbortSignal): Promise<TransportResponse>;
}

/** JSON calls of the service that renew the sign-in once when it has run out. */
export function createDocSyncHttpTransport(
  fetch: FetchFunction,
  reauthenticate: () => Promise<void>,
): DocSyncHttpTransport {
  const reauthentication = new Reauthentication(reauthenticate);
  return {
    async request({ method, url, body }, signal) {
      const send = () =>
        fetch(url, {
          method,
          credentials: 'include',
          headers: { 'Content-Type': 'application/json' },
          body: body === undefined ? undefined : JSON.stringify(body),
          signal,
        });
      const { round } = reauthentication;
      let response = await send();
      if (response.status === 401) {
        await response.body?.cancel();
        await reauthentication.renewSince(round);
        signal?.throwIfAborted();
        response = await send();
      }
      return { status: response.status, body: await readJson(response) };
    },
  };
}

/** A success that is no JSON comes from somebody in between, such as the sign-in page of a hotel's network. */
async function readJson(response: Response): Promise<unknown> {
  const text = await response.text();
  if (text === '') return null;
  try {
    return JSON.parse(text);
  } catch (error) {
    if (response.ok) throw error;
    return null;
  }
}
