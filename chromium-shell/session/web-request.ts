import { EventEmitter } from 'node:events';
import type {
  CallbackResponse,
  OnBeforeRequestListenerDetails,
  OnErrorOccurredListenerDetails,
  OnResponseStartedListenerDetails,
  WebRequestFilter,
} from 'electron';
import { callUnharmed } from '../environment/announce.ts';

type BeforeRequestListener = (
  details: OnBeforeRequestListenerDetails,
  callback: (response: CallbackResponse) => void,
) => void;
type ResponseListener = (details: OnResponseStartedListenerDetails) => void;
type ErrorListener = (details: OnErrorOccurredListenerDetails) => void;

type OwnRequest = Pick<Request, 'url' | 'method'>;

interface Registered<Listener> {
  filter: WebRequestFilter;
  listener: Listener;
}

/** Emits the requests of a session's pages, which listeners can block. */
export class WebRequest extends EventEmitter<{ changed: [] }> {
  #beforeRequest: Registered<BeforeRequestListener> | undefined;
  #responseStarted: Registered<ResponseListener> | undefined;
  #errorOccurred: Registered<ErrorListener> | undefined;

  onBeforeRequest(
    ...args: [WebRequestFilter, BeforeRequestListener | null] | [BeforeRequestListener | null]
  ): void {
    this.#beforeRequest = toRegistered(args);
    this.emit('changed');
  }

  onResponseStarted(...args: [WebRequestFilter, ResponseListener | null] | [ResponseListener | null]): void {
    this.#responseStarted = toRegistered(args);
  }

  onErrorOccurred(...args: [WebRequestFilter, ErrorListener | null] | [ErrorListener | null]): void {
    this.#errorOccurred = toRegistered(args);
  }

  get judgesRequests(): boolean {
    return this.#beforeRequest !== undefined;
  }

  judge(details: OnBeforeRequestListenerDetails): Promise<CallbackResponse> {
    const registered = this.#beforeRequest;
    if (!registered || !isConcerned(registered.filter, details)) return Promise.resolve({});
    return new Promise((resolve) => callUnharmed(() => registered.listener(details, resolve)));
  }

  /** For requests that the application sends itself. Rejects if its listener blocks them. */
  async judgeOwn(request: OwnRequest): Promise<void> {
    const { cancel } = await this.judge(describe(request));
    if (cancel) throw new Error('net::ERR_BLOCKED_BY_CLIENT');
  }

  /** Sends a request of the application, unless its listener blocks it, and reports errors to the listeners. */
  async watch<Result>(request: OwnRequest, send: () => Promise<Result>): Promise<Result> {
    try {
      await this.judgeOwn(request);
      return await send();
    } catch (error) {
      const { name, message } = error as Error;
      const isStopped = name === 'AbortError' || name === 'TimeoutError';
      this.reportError({
        ...describe(request),
        fromCache: false,
        error: isStopped ? 'net::ERR_ABORTED' : message,
      });
      throw error;
    }
  }

  reportResponse(details: OnResponseStartedListenerDetails): void {
    report(this.#responseStarted, details);
  }

  reportError(details: OnErrorOccurredListenerDetails): void {
    report(this.#errorOccurred, details);
  }
}

function describe({ url, method }: OwnRequest): OnBeforeRequestListenerDetails {
  const resourceType = 'other' as const;
  return { id: 0, url, method, resourceType, referrer: '', timestamp: Date.now(), uploadData: [] };
}

function report<Details extends Pick<OnBeforeRequestListenerDetails, 'url' | 'resourceType'>>(
  registered: Registered<(details: Details) => void> | undefined,
  details: Details,
): void {
  if (registered && isConcerned(registered.filter, details)) callUnharmed(() => registered.listener(details));
}

function toRegistered<Listener>(
  args: [WebRequestFilter, Listener | null] | [Listener | null],
): Registered<Listener> | undefined {
  const [filter, listener] = args.length === 2 ? args : [{ urls: [] }, args[0]];
  return listener ? { filter, listener } : undefined;
}

function isConcerned(
  { urls, excludeUrls = [], types }: WebRequestFilter,
  { url, resourceType }: Pick<OnBeforeRequestListenerDetails, 'url' | 'resourceType'>,
): boolean {
  const isOfType = !types || types.some((type) => type === resourceType);
  return isOfType && (urls.length === 0 || urls.some(matches(url))) && !excludeUrls.some(matches(url));
}

/** Match patterns such as `*://*.example.com/*`, which also match the domain without a subdomain. */
function matches(url: string) {
  return (pattern: string) => {
    if (pattern === '<all_urls>') return true;
    const expression = pattern
      .split('*')
      .map((part) => part.replace(/[\\^$.|?+(){}[\]]/g, '\\$&'))
      .join('.*')
      .replace('.*\\.', '(.*\\.)?');
    return new RegExp(`^${expression}$`).test(url);
  };
}
