/*
 * Sends requests to the service and turns each kind of failure into an error with its own code.
 * The JSON methods and `postFormData` go through `#fetchJson`, which calls `fetchInTime`, then
 * `fetch`, then `parseJson`. `getBlob` and `postAndGetSSE` call `fetch` directly and read the body
 * in their own way. Address, headers and status are handled in `fetch` alone, so a change there
 * affects all requests.
 */
import { AppError } from '../errors/app-error.ts';
import { APIError } from './api-error.ts';
import { type RequestTarget, readEventStream } from './event-stream.ts';
import { readBeginning } from './read-beginning.ts';

/** Ends requests that never get an answer. */
const TIME_LIMIT_MS = 30_000;
/** Leaves time for uploading images on slow connections. */
const FORM_TIME_LIMIT_MS = 300_000;

export type FetchFunction = (url: string, init: RequestInit) => Promise<Response>;

export interface RequestOptions extends RequestInit {
  /** Arrays are sent as repeated parameters. Ignored if the path already has a query. */
  searchParams?: Record<string, unknown>;
  /** Disables retries after network errors, because the service may already have processed the request. */
  sendOnce?: boolean;
  /** Limit for the whole request including retries; 30 seconds by default. */
  timeLimitMs?: number;
}

export interface BlobOptions extends RequestOptions {
  /** Stops reading after this many bytes. */
  maxBytes?: number;
  /**
   * Called once the headers are there and before the body is read.
   */
  onResponseHeaders?(headers: Headers): void;
}

/**
 * Client of the service's HTTP API. It is authenticated by the cookies of the session. Throws an `APIError`
 * for any status other than 2xx, and an `AppError` for all other failures.
 */
export class APIClient {
  readonly #baseURL: string | (() => string);
  readonly #fetch: FetchFunction;

  /** A function, because the address may only be known at the first call. */
  constructor(
    baseURL: string | (() => string),
    fetchFunction: FetchFunction = (url, init) => fetch(url, init),
  ) {
    this.#baseURL = baseURL;
    this.#fetch = fetchFunction;
  }

  get baseURL(): string {
    // A function is called again on each access, so its result is not cached here.
    return typeof this.#baseURL === 'string' ? this.#baseURL : this.#baseURL();
  }

  async fetch(path: string, options: RequestOptions = {}): Promise<Response> {
    // `sendOnce` is removed because it is no option of the platform's `fetch`. This class does not
    // retry by itself.
    const { searchParams, sendOnce: _sendOnce, ...init } = options;
    const url = this.baseURL + withQuery(path, searchParams);
    const method = init.method ?? 'GET';
    const headers = new Headers(init.headers);
    // For a form, the platform has to set the type itself, because it includes the boundary that
    // separates the parts. For other bodies this replaces a content type given by the caller.
    if (!(init.body instanceof FormData)) headers.set('Content-Type', 'application/json');

    let response: Response;
    try {
      // The order matters: callers can override `credentials`, but `method` and `headers` come
      // last and hold the values worked out above.
      response = await this.#fetch(url, { credentials: 'include', ...init, method, headers });
    } catch (cause) {
      // Aborted requests and exceeded time limits end up here as well; `cause` tells them apart.
      throw new AppError({ code: ['APIClient', 'Network'], message: 'API 요청 실패', url, method, cause });
    }
    if (!response.ok) throw await APIError.fromResponse(response, { url, method });
    return response;
  }

  async parseJson<Body = unknown>(response: Response, request: RequestTarget): Promise<Body> {
    try {
      return (await response.json()) as Body;
    } catch (cause) {
      // Reading the body can also fail because the connection breaks or the time limit passes, and
      // this gives the same code.
      throw new AppError({
        code: ['APIClient', 'JsonParse'],
        message: 'API 응답 JSON 파싱 실패',
        ...request,
        status: response.status,
        cause,
      });
    }
  }

  get<Body = unknown>(path: string, options?: RequestOptions): Promise<Body> {
    return this.#fetchJson(path, { ...options, method: 'GET' });
  }

  post<Body = unknown>(path: string, body?: unknown, options?: RequestOptions): Promise<Body> {
    // Without a body, `JSON.stringify` returns `undefined` and the request is sent with none.
    return this.#fetchJson(path, { ...options, method: 'POST', body: JSON.stringify(body) });
  }

  put<Body = unknown>(path: string, body?: unknown, options?: RequestOptions): Promise<Body> {
    return this.#fetchJson(path, { ...options, method: 'PUT', body: JSON.stringify(body) });
  }

  patch<Body = unknown>(path: string, body?: unknown, options?: RequestOptions): Promise<Body> {
    return this.#fetchJson(path, { ...options, method: 'PATCH', body: JSON.stringify(body) });
  }

  delete<Body = unknown>(path: string, options?: RequestOptions): Promise<Body> {
    return this.#fetchJson(path, { ...options, method: 'DELETE' });
  }

  postFormData<Body = unknown>(path: string, body: FormData): Promise<Body> {
    return this.#fetchJson(path, { method: 'POST', body, timeLimitMs: FORM_TIME_LIMIT_MS });
  }

  async getBlob(path: string, options: BlobOptions = {}): Promise<Blob> {
    const { maxBytes, onResponseHeaders, ...request } = options;
    if (maxBytes === undefined) {
      const response = await this.fetch(path, { ...request, method: 'GET' });
      onResponseHeaders?.(response.headers);
      return response.blob();
    }

    // Also refuses `NaN`, infinity and fractions, which would give an invalid range.
    if (!Number.isSafeInteger(maxBytes) || maxBytes < 1) {
      throw new Error('파일 읽기 상한은 양의 정수여야 합니다.');
    }
    const headers = new Headers(request.headers);
    // The end of a range is inclusive, so a limit of 12 bytes asks for `bytes=0-11`.
    headers.set('Range', `bytes=0-${maxBytes - 1}`);
    const response = await this.fetch(path, { ...request, method: 'GET', headers });
    onResponseHeaders?.(response.headers);
    if (!response.body) throw new Error('파일 응답 본문이 없습니다.');
    // A service may ignore the range and send the whole file, so the limit is applied again while
    // reading.
    const chunks = await readBeginning(response.body, maxBytes);
    // The chunks are bare bytes, so the type has to be taken from the headers.
    return new Blob(chunks, { type: response.headers.get('Content-Type') ?? '' });
  }

  async postAndGetSSE<Event = unknown>(
    path: string,
    body?: unknown,
    signal?: AbortSignal,
  ): Promise<AsyncGenerator<Event, void>> {
    // Has no time limit, since the signal would also cut off a stream that is still being read.
    const response = await this.fetch(path, {
      method: 'POST',
      body: JSON.stringify(body),
      headers: { Accept: 'text/event-stream' },
      signal,
    });
    return readEventStream(response, { url: path, method: 'POST' });
  }

  /**
   * A subclass can override this to change how the JSON and form requests are sent.
   */
  protected fetchInTime(path: string, { timeLimitMs = TIME_LIMIT_MS, ...options }: RequestOptions) {
    const limit = AbortSignal.timeout(timeLimitMs);
    // Whichever signal fires first aborts the request.
    const signal = options.signal ? AbortSignal.any([options.signal, limit]) : limit;
    return this.fetch(path, { ...options, signal });
  }

  async #fetchJson<Body>(path: string, options: RequestOptions & { method: string }): Promise<Body> {
    const response = await this.fetchInTime(path, options);
    // The signal of `fetchInTime` stays attached to the response, so the limit also covers reading
    // the body.
    return this.parseJson(response, { url: path, method: options.method });
  }
}

function withQuery(path: string, searchParams?: Record<string, unknown>): string {
  if (!searchParams || path.includes('?')) return path;
  const query = new URLSearchParams();
  for (const [name, value] of Object.entries(searchParams)) {
    // `{ a: [1, 2] }` becomes `a=1&a=2`, and an empty array adds no parameter.
    for (const item of Array.isArray(value) ? value : [value]) query.append(name, String(item));
  }
  return `${path}?${query}`;
}
