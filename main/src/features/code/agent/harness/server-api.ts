const BEGIN_WITHIN_MS = 40_000;

/** The agent server answered with a failure. */
export class RequestError extends Error {
  readonly status: number;

  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

/** Calls the agent server, which listens on this machine only and requires a password. */
export class ServerApi {
  readonly #baseUrl: string;
  readonly #authorization: string;

  constructor(baseUrl: string, password: string) {
    this.#baseUrl = baseUrl;
    this.#authorization = `Basic ${Buffer.from(`opencode:${password}`).toString('base64')}`;
  }

  // biome-ignore lint/suspicious/noExplicitAny: The type of the answer depends on the path.
  async request(method: string, path: string, body?: unknown): Promise<any> {
    const response = await fetch(this.#baseUrl + path, {
      method,
      headers: {
        authorization: this.#authorization,
        ...(body !== undefined && { 'content-type': 'application/json' }),
      },
      ...(body !== undefined && { body: JSON.stringify(body) }),
    });
    const text = await response.text();
    if (!response.ok) {
      const message = `${method} ${path} → ${response.status} ${text.slice(0, 300)}`;
      throw new RequestError(response.status, message);
    }
    return text ? JSON.parse(text) : null;
  }

  /** The stream of events. The time limit covers only the wait for its beginning. */
  async events(signal: AbortSignal): Promise<Response> {
    const lateness = new AbortController();
    const timer = setTimeout(() => lateness.abort(new Error('No event stream')), BEGIN_WITHIN_MS);
    try {
      const response = await fetch(`${this.#baseUrl}/api/event`, {
        headers: { authorization: this.#authorization },
        signal: AbortSignal.any([signal, lateness.signal]),
      });
      if (!response.ok) throw new RequestError(response.status, 'The event stream was refused');
      return response;
    } finally {
      clearTimeout(timer);
    }
  }
}

/** The ids are encoded, because some come from pages and must not lead to another path. */
export function pathOf(sessionId: string, ...rest: string[]): string {
  return ['/api/session', ...[sessionId, ...rest].map(encodeURIComponent)].join('/');
}
