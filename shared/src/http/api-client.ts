import { AppError } from '../errors/app-error.ts';
import { APIError } from './api-error.ts';
import { type RequestTarget, readEventStream } from './event-stream.ts';
import { readBeginning } from './read-beginning.ts';

/** Nobody may be there who would give up on an answer that never comes, and somebody may wait for it. */
const TIME_LIMIT_MS = 30_000;
/** Pictures take their time on a slow line. */
const FORM_TIME_LIMIT_MS = 300_000;

export type FetchFunction = (url: string, init: RequestInit) => Promise<Response>;

export interface RequestOptions extends RequestInit {
  /** A list gives one pair an element. Ignored when the path has a query of its own. */
  searchParams?: Record<string, unknown>;
  /** Never sent again while an earlier answer may only have been lost: the service would do the work twice. */
  sendOnce?: boolean;
  /** For a short answer to be there and read, all tries included; by default half a minute. */
  timeLimitMs?: number;
}

export interface BlobOptions extends RequestOptions {
  /** Fetches only the beginning. */
  maxBytes?: number;
  onResponseHeaders?(headers: Headers): void;
}

/**
 * Calls of the service, by paths below its address. Who calls is known by the session's cookies alone.
 * Every failure is an error: `APIError` for an answer that is no success, `AppError` for anything else.
 */
export class APIClient {
  readonly #baseURL: string | (() => string);
  readonly #fetch: FetchFunction;

  /** The address may be known only when the first call is made. */
  constructor(
    baseURL: string | (() => string),
    fetchFunction: FetchFunction = (url, init) => fetch(url, init),
  ) {
    this.#baseURL = baseURL;
    this.#fetch = fetchFunction;
  }

  get baseURL(): string {
    return typeof this.#baseURL === 'string' ? this.#baseURL : this.#baseURL();
  }

  async fetch(path: string, options: RequestOptions = {}): Promise<Response> {
    const { searchParams, sendOnce: _sendOnce, ...init } = options;
    const url = this.baseURL + withQuery(path, searchParams);
    const method = init.method ?? 'GET';
    const headers = new Headers(init.headers);
    if (!(init.body instanceof FormData)) headers.set('Content-Type', 'application/json');

    let response: Response;
    try {
      response = await this.#fetch(url, { credentials: 'include', ...init, method, headers });
    } catch (cause) {
      throw new AppError({ code: ['APIClient', 'Network'], message: 'API 요청 실패', url, method, cause });
    }
    if (!response.ok) throw await APIError.fromResponse(response, { url, method });
    return response;
  }

  async parseJson<Body = unknown>(response: Response, request: RequestTarget): Promise<Body> {
    try {
      return (await response.json()) as Body;
    } catch (cause) {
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

    if (!Number.isSafeInteger(maxBytes) || maxBytes < 1) {
      throw new Error('파일 읽기 상한은 양의 정수여야 합니다.');
    }
    const headers = new Headers(request.headers);
    headers.set('Range', `bytes=0-${maxBytes - 1}`);
    const response = await this.fetch(path, { ...request, method: 'GET', headers });
    onResponseHeaders?.(response.headers);
    if (!response.body) throw new Error('파일 응답 본문이 없습니다.');
    const chunks = await readBeginning(response.body, maxBytes);
    return new Blob(chunks, { type: response.headers.get('Content-Type') ?? '' });
  }

  async postAndGetSSE<Event = unknown>(
    path: string,
    body?: unknown,
    signal?: AbortSignal,
  ): Promise<AsyncGenerator<Event, void>> {
    const response = await this.fetch(path, {
      method: 'POST',
      body: JSON.stringify(body),
      headers: { Accept: 'text/event-stream' },
      signal,
    });
    return this.toSSEStream(response, { url: path, method: 'POST' });
  }

  async getAndGetSSE<Event = unknown>(
    path: string,
    signal?: AbortSignal,
    idleLimitMs?: number,
  ): Promise<AsyncGenerator<Event, void>> {
    const response = await this.fetch(path, { headers: { Accept: 'text/event-stream' }, signal });
    return this.toSSEStream(response, { url: path, method: 'GET' }, idleLimitMs);
  }

  toSSEStream<Event = unknown>(
    response: Response,
    request: RequestTarget,
    idleLimitMs?: number,
  ): AsyncGenerator<Event, void> {
    return readEventStream(response, request, idleLimitMs);
  }

  protected fetchInTime(path: string, { timeLimitMs = TIME_LIMIT_MS, ...options }: RequestOptions) {
    const limit = AbortSignal.timeout(timeLimitMs);
    const signal = options.signal ? AbortSignal.any([options.signal, limit]) : limit;
    return this.fetch(path, { ...options, signal });
  }

  async #fetchJson<Body>(path: string, options: RequestOptions & { method: string }): Promise<Body> {
    const response = await this.fetchInTime(path, options);
    return this.parseJson(response, { url: path, method: options.method });
  }
}

function withQuery(path: string, searchParams?: Record<string, unknown>): string {
  if (!searchParams || path.includes('?')) return path;
  const query = new URLSearchParams();
  for (const [name, value] of Object.entries(searchParams)) {
    for (const item of Array.isArray(value) ? value : [value]) query.append(name, String(item));
  }
  return `${path}?${query}`;
}
