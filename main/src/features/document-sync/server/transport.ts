import type { FetchFunction } from '#shared/http/api-client.ts';
import { Reauthentication } from '#shared/http/reauthentication.ts';

export interface TransportRequest {
  method: 'GET' | 'POST' | 'PATCH';
  url: string;
  body?: unknown;
  /** Called whenever a further piece of a successful answer has arrived. */
  onProgress?(): void;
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
    async request({ method, url, body, onProgress }, signal) {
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
      return { status: response.status, body: await readJson(response, onProgress) };
    },
  };
}

/** A success that is no JSON comes from somebody in between, such as the sign-in page of a hotel's network. */
async function readJson(response: Response, onProgress?: () => void): Promise<unknown> {
  const chunks: Uint8Array[] = [];
  for await (const chunk of response.body ?? []) {
    chunks.push(chunk);
    if (response.ok) onProgress?.();
  }
  if (chunks.length === 0) return null;
  try {
    return JSON.parse(Buffer.concat(chunks).toString());
  } catch (error) {
    if (response.ok) throw error;
    return null;
  }
}
