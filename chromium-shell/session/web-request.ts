import { EventEmitter } from 'node:events';
import type {
  CallbackResponse,
  OnBeforeRequestListenerDetails,
  OnErrorOccurredListenerDetails,
  WebRequestFilter,
} from 'electron';
import { callUnharmed } from '../environment/announce.ts';

type BeforeRequestListener = (
  details: OnBeforeRequestListenerDetails,
  callback: (response: CallbackResponse) => void,
) => void;
type ErrorListener = (details: OnErrorOccurredListenerDetails) => void;

interface Registered<Listener> {
  filter: WebRequestFilter;
  listener: Listener;
}

/** Emits the requests of a session's pages, which listeners can block. */
export class WebRequest extends EventEmitter<{ changed: [] }> {
  #beforeRequest: Registered<BeforeRequestListener> | undefined;
  #errorOccurred: Registered<ErrorListener> | undefined;

  onBeforeRequest(
    ...args: [WebRequestFilter, BeforeRequestListener | null] | [BeforeRequestListener | null]
  ): void {
    this.#beforeRequest = toRegistered(args);
    this.emit('changed');
  }

  onErrorOccurred(...args: [WebRequestFilter, ErrorListener | null] | [ErrorListener | null]): void {
    this.#errorOccurred = toRegistered(args);
  }

  get judgesRequests(): boolean {
    return this.#beforeRequest !== undefined;
  }

  judge(details: OnBeforeRequestListenerDetails): Promise<CallbackResponse> {
    const registered = this.#beforeRequest;
    if (!registered || !isConcerned(registered.filter, details.url)) return Promise.resolve({});
    return new Promise((resolve) => callUnharmed(() => registered.listener(details, resolve)));
  }

  /** For requests that the application sends itself. */
  async watch<Result>(
    { url, method }: Pick<Request, 'url' | 'method'>,
    send: () => Promise<Result>,
  ): Promise<Result> {
    const resourceType = 'other' as const;
    const details = { id: 0, url, method, resourceType, referrer: '', timestamp: Date.now(), uploadData: [] };
    try {
      const { cancel } = await this.judge(details);
      if (cancel) throw new Error('net::ERR_BLOCKED_BY_CLIENT');
      return await send();
    } catch (error) {
      const { name, message } = error as Error;
      const isStopped = name === 'AbortError' || name === 'TimeoutError';
      this.reportError({ ...details, fromCache: false, error: isStopped ? 'net::ERR_ABORTED' : message });
      throw error;
    }
  }

  reportError(details: OnErrorOccurredListenerDetails): void {
    const registered = this.#errorOccurred;
    if (registered && isConcerned(registered.filter, details.url))
      callUnharmed(() => registered.listener(details));
  }
}

function toRegistered<Listener>(
  args: [WebRequestFilter, Listener | null] | [Listener | null],
): Registered<Listener> | undefined {
  const [filter, listener] = args.length === 2 ? args : [{ urls: [] }, args[0]];
  return listener ? { filter, listener } : undefined;
}

function isConcerned({ urls, excludeUrls = [] }: WebRequestFilter, url: string): boolean {
  return (urls.length === 0 || urls.some(matches(url))) && !excludeUrls.some(matches(url));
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
