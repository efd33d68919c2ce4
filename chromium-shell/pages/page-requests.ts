import type { Protocol } from 'devtools-protocol';
import type { OnBeforeRequestListenerDetails } from 'electron';
import { KEY_QUESTION_ADDRESS } from '../browser/key-questions.ts';
import type { Page } from '../browser/page.ts';
import type { Session } from '../session/session.ts';

type Paused = Protocol.Fetch.RequestPausedEvent;
type Details = OnBeforeRequestListenerDetails;

const RESOURCE_TYPES: Partial<Record<Protocol.Network.ResourceType, Details['resourceType']>> = {
  Stylesheet: 'stylesheet',
  Script: 'script',
  Image: 'image',
  Font: 'font',
  XHR: 'xhr',
  Fetch: 'xhr',
  Ping: 'ping',
  CSPViolationReport: 'cspReport',
  Media: 'media',
  WebSocket: 'webSocket',
};

let nextRequestId = 1;

interface PageRequestsOptions {
  session: Session;
  webContentsId: number;
  allowsDocument(request: Paused): boolean;
  /** The origin of the page; undefined if the application loads the document of the main frame. */
  initiatorOf(request: { isDocument: boolean; frameId: string | undefined }): string | undefined;
  answerKeyQuestion(question: string | undefined): string;
}

/** Blocks requests that the navigation guard or `webRequest` refuse, and reports failed ones. */
export class PageRequests {
  readonly #page: Page;
  readonly #options: PageRequestsOptions;
  readonly #session: Session;
  readonly #underWay = new Map<string, Details>();
  /** Those that wait for the listener's decision. */
  readonly #undecided = new Set<string>();
  /** The ids for the application, by Chromium's. A request keeps its id when it is redirected. */
  readonly #ids = new Map<string, number>();
  readonly #intercept = () => this.install();

  constructor(page: Page, options: PageRequestsOptions) {
    this.#page = page;
    this.#options = options;
    this.#session = options.session;
    this.#session.webRequest.on('changed', this.#intercept);
    page.session.on('Fetch.requestPaused', (request) => {
      const isKeyQuestion = request.request.url === KEY_QUESTION_ADDRESS;
      // The page may close before the decision.
      (isKeyQuestion ? this.#answerKeyQuestion(request) : this.#decide(request)).catch(() => {});
    });
    page.session.on('Network.requestWillBeSent', (sent) => {
      if (sent.request.url !== KEY_QUESTION_ADDRESS) this.#underWay.set(sent.requestId, this.#describe(sent));
    });
    page.session.on('Network.responseReceived', ({ requestId, response }) => {
      const details = this.#underWay.get(requestId);
      if (details) this.#session.webRequest.reportResponse({ ...details, ...describeResponse(response) });
    });
    page.session.on('Network.loadingFinished', ({ requestId }) => this.#forget(requestId));
    page.session.on('Network.loadingFailed', ({ requestId, errorText }) => {
      const details = this.#underWay.get(requestId);
      this.#forget(requestId);
      // Requests that we have blocked have a special error text.
      const error = errorText.replace('.Inspector', '');
      // Requests blocked by the page's own security policy are not reported.
      if (details && error) this.#session.webRequest.reportError({ ...details, fromCache: false, error });
    });
  }

  async install(): Promise<void> {
    const { session } = this.#page;
    const { judgesRequests } = this.#session.webRequest;
    await Promise.all([
      // Intercepts only documents unless a listener wants all requests, because each interception is slow.
      session.send('Fetch.enable', {
        patterns: judgesRequests
          ? [{}]
          : [{ resourceType: 'Document' }, { urlPattern: KEY_QUESTION_ADDRESS }],
      }),
      session.send('Network.enable', { maxTotalBufferSize: 0 }),
    ]);
  }

  close(): void {
    // Chromium would send them when the page closes.
    for (const requestId of this.#undecided)
      this.#page.session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }).catch(() => {});
    this.#session.webRequest.off('changed', this.#intercept);
  }

  async #answerKeyQuestion({ requestId, request }: Paused): Promise<void> {
    const answer = this.#options.answerKeyQuestion(request.postData);
    await this.#page.session.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: 200,
      // Frames of all origins send this request.
      responseHeaders: [{ name: 'Access-Control-Allow-Origin', value: '*' }],
      body: Buffer.from(answer).toString('base64'),
    });
  }

  async #decide(paused: Paused): Promise<void> {
    const { session } = this.#page;
    const { requestId, resourceType, networkId = requestId } = paused;
    if (resourceType === 'Document' && !this.#options.allowsDocument(paused)) {
      await session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      return;
    }
    const { webRequest } = this.#session;
    const details = this.#describe({ ...paused, requestId: networkId, type: resourceType });
    this.#undecided.add(requestId);
    const { cancel, redirectURL } = await webRequest.judge(details);
    this.#undecided.delete(requestId);
    if (cancel) await session.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' });
    else if (redirectURL) {
      const responseHeaders = [{ name: 'Location', value: this.#session.origins.toServed(redirectURL) }];
      await session.send('Fetch.fulfillRequest', { requestId, responseCode: 307, responseHeaders });
    } else await session.send('Fetch.continueRequest', { requestId });
  }

  #idOf(requestId: string): number {
    const id = this.#ids.get(requestId) ?? nextRequestId++;
    this.#ids.set(requestId, id);
    return id;
  }

  #forget(requestId: string): void {
    this.#underWay.delete(requestId);
    this.#ids.delete(requestId);
  }

  #describe({
    requestId,
    request: { url, method, headers, postData },
    type = 'Other',
    frameId,
  }: Pick<Protocol.Network.RequestWillBeSentEvent, 'requestId' | 'request' | 'type' | 'frameId'>): Details {
    const documentType = frameId === this.#page.targetId ? 'mainFrame' : 'subFrame';
    const initiatorOrigin = this.#options.initiatorOf({ isDocument: type === 'Document', frameId });
    return {
      id: this.#idOf(requestId),
      url: this.#session.origins.toOriginal(url),
      method,
      webContentsId: this.#options.webContentsId,
      resourceType: type === 'Document' ? documentType : (RESOURCE_TYPES[type] ?? 'other'),
      referrer: headers.Referer ?? '',
      ...(initiatorOrigin && { initiatorOrigin }),
      timestamp: Date.now(),
      uploadData: postData === undefined ? [] : [{ bytes: Buffer.from(postData) }],
    };
  }
}

function describeResponse({ status, statusText, headers, fromDiskCache }: Protocol.Network.Response) {
  const responseHeaders = Object.entries(headers).map(([name, value]) => [name, value.split('\n')]);
  return {
    statusCode: status,
    statusLine: `HTTP/1.1 ${status} ${statusText}`,
    responseHeaders: Object.fromEntries(responseHeaders),
    fromCache: fromDiskCache === true,
  };
}
