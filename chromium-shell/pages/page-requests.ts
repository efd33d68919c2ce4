import type { Protocol } from 'devtools-protocol';
import type { OnBeforeRequestListenerDetails } from 'electron';
import type { DevToolsSession } from '../browser/devtools-connection.ts';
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
  /** Those of the page and of its frames in processes of their own. */
  readonly #devTools = new Set<DevToolsSession>();
  readonly #underWay = new Map<string, Details>();
  /** Those that wait for the listener's decision. */
  readonly #undecided = new Set<{ devTools: DevToolsSession; requestId: string }>();
  /** The ids for the application, by Chromium's. A request keeps its id when it is redirected. */
  readonly #ids = new Map<string, number>();
  readonly #reinstall = () => this.install();

  constructor(page: Page, options: PageRequestsOptions) {
    this.#page = page;
    this.#options = options;
    this.#session = options.session;
    this.#session.webRequest.on('changed', this.#reinstall);
    this.#follow(page.session);
  }

  #follow(devTools: DevToolsSession): void {
    this.#devTools.add(devTools);
    devTools.on('Fetch.requestPaused', (request) => {
      const isKeyQuestion = request.request.url === KEY_QUESTION_ADDRESS;
      // The page may close before the decision.
      (isKeyQuestion ? this.#answerKeyQuestion(devTools, request) : this.#decide(devTools, request)).catch(
        () => {},
      );
    });
    devTools.on('Network.requestWillBeSent', (sent) => {
      if (sent.request.url !== KEY_QUESTION_ADDRESS) this.#underWay.set(sent.requestId, this.#describe(sent));
    });
    devTools.on('Network.responseReceived', ({ requestId, response }) => {
      const details = this.#underWay.get(requestId);
      if (details) this.#session.webRequest.reportResponse({ ...details, ...describeResponse(response) });
    });
    devTools.on('Network.loadingFinished', ({ requestId }) => this.#forget(requestId));
    devTools.on('Network.loadingFailed', ({ requestId, errorText }) => {
      const details = this.#underWay.get(requestId);
      this.#forget(requestId);
      // Requests that we have blocked have a special error text.
      const error = errorText.replace('.Inspector', '');
      // Requests blocked by the page's own security policy are not reported.
      if (details && error) this.#session.webRequest.reportError({ ...details, fromCache: false, error });
    });
    devTools.on('Target.attachedToTarget', ({ sessionId, targetInfo: { type } }) => {
      const below = devTools.below(sessionId);
      if (type === 'iframe') this.#follow(below);
      // What workers send belongs to the page as well, but they would also wait without a session. It may have gone already.
      const begin = async () => {
        if (type === 'iframe') await this.#intercept(below);
        await below.send('Runtime.runIfWaitingForDebugger');
      };
      begin().catch(() => {});
    });
    devTools.on('Target.detachedFromTarget', ({ sessionId }) => {
      this.#devTools.delete(devTools.below(sessionId));
    });
  }

  async install(): Promise<void> {
    await Promise.all([...this.#devTools].map((devTools) => this.#intercept(devTools)));
  }

  async #intercept(devTools: DevToolsSession): Promise<void> {
    const { judgesRequests } = this.#session.webRequest;
    await Promise.all([
      // Intercepts only documents unless a listener wants all requests, because each interception is slow.
      devTools.send('Fetch.enable', {
        patterns: judgesRequests
          ? [{}]
          : [{ resourceType: 'Document' }, { urlPattern: KEY_QUESTION_ADDRESS }],
      }),
      devTools.send('Network.enable', { maxTotalBufferSize: 0 }),
      devTools.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'iframe' }, { type: 'worker' }],
      }),
    ]);
  }

  close(): void {
    // Chromium would send them when the page closes.
    for (const { devTools, requestId } of this.#undecided)
      devTools.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }).catch(() => {});
    this.#session.webRequest.off('changed', this.#reinstall);
  }

  async #answerKeyQuestion(devTools: DevToolsSession, { requestId, request }: Paused): Promise<void> {
    const answer = this.#options.answerKeyQuestion(request.postData);
    await devTools.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: 200,
      // Frames of all origins send this request.
      responseHeaders: [{ name: 'Access-Control-Allow-Origin', value: '*' }],
      body: Buffer.from(answer).toString('base64'),
    });
  }

  async #decide(devTools: DevToolsSession, paused: Paused): Promise<void> {
    const { requestId, resourceType, networkId = requestId } = paused;
    if (resourceType === 'Document' && !this.#options.allowsDocument(paused)) {
      await devTools.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      return;
    }
    const { webRequest } = this.#session;
    const details = this.#describe({ ...paused, requestId: networkId, type: resourceType });
    const undecided = { devTools, requestId };
    this.#undecided.add(undecided);
    const { cancel, redirectURL } = await webRequest.judge(details);
    this.#undecided.delete(undecided);
    if (cancel) await devTools.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' });
    else if (redirectURL) {
      const responseHeaders = [{ name: 'Location', value: this.#session.origins.toServed(redirectURL) }];
      await devTools.send('Fetch.fulfillRequest', { requestId, responseCode: 307, responseHeaders });
    } else await devTools.send('Fetch.continueRequest', { requestId });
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
    const isDocument = type === 'Document';
    // The page may have been left since.
    const sender = isDocument ? undefined : URL.parse(this.#session.origins.toOriginal(headers.Origin ?? ''));
    const initiatorOrigin = sender?.origin ?? this.#options.initiatorOf({ isDocument, frameId });
    return {
      id: this.#idOf(requestId),
      url: this.#session.origins.toOriginal(url),
      method,
      webContentsId: this.#options.webContentsId,
      resourceType: isDocument ? documentType : (RESOURCE_TYPES[type] ?? 'other'),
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
