import type { Protocol } from 'devtools-protocol';
import type { DevToolsSession } from '../browser/devtools-connection.ts';
import type { PageOrigins } from '../browser/page-origins.ts';
import type { WebRequest } from './web-request.ts';

let nextRequestId = 1_000_000_000;

/** Blocks requests of a service worker or shared worker that `webRequest` refuses. They belong to no page. */
export async function judgeWorkerRequests(
  { webRequest, origins }: { webRequest: WebRequest; origins: PageOrigins },
  worker: DevToolsSession,
  workerUrl: string,
): Promise<void> {
  const judge = async ({ requestId, request }: Protocol.Fetch.RequestPausedEvent) => {
    const { url, method, headers, postData } = request;
    const { cancel } = await webRequest.judge({
      id: nextRequestId++,
      url: origins.toOriginal(url),
      method,
      resourceType: 'xhr',
      referrer: headers.Referer ?? '',
      initiatorOrigin: new URL(origins.toOriginal(workerUrl)).origin,
      timestamp: Date.now(),
      uploadData: postData === undefined ? [] : [{ bytes: Buffer.from(postData) }],
    });
    if (cancel) await worker.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' });
    else await worker.send('Fetch.continueRequest', { requestId });
  };
  // The worker may end before the decision.
  worker.on('Fetch.requestPaused', (request) => void judge(request).catch(() => {}));
  if (webRequest.judgesRequests) await worker.send('Fetch.enable', { patterns: [{}] });
}
