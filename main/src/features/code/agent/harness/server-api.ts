/** The agent server answered with a failure. */
export class RequestError extends Error {
  readonly status: number;

  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

/** Calls the agent server, which listens on this machine alone and lets in only who knows its password. */
export class ServerApi {
  readonly #baseUrl: string;
  readonly #authorization: string;

  constructor(baseUrl: string, password: string) {
    this.#baseUrl = baseUrl;
    this.#authorization = `Basic ${Buffer.from(`opencode:${password}`).toString('base64')}`;
  }

  // biome-ignore lint/suspicious/noExplicitAny: Each answer has a form of its own, which whoever asks knows.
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

  events(signal: AbortSignal): Promise<Response> {
    return fetch(`${this.#baseUrl}/api/event`, { headers: { authorization: this.#authorization }, signal });
  }
}

/** Ids come from pages, too: none may lead to another call. */
export function pathOf(sessionId: string, ...rest: string[]): string {
  return ['/api/session', ...[sessionId, ...rest].map(encodeURIComponent)].join('/');
}
