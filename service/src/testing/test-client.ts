import type { TestService } from './start-service.ts';

export interface TestAnswer {
  status: number;
  headers: Headers;
  // biome-ignore lint/suspicious/noExplicitAny: tests look into bodies of every shape
  body: any;
}

/** Calls the service as a page would, with the cookies it was given. */
export class TestClient {
  readonly cookies = new Map<string, string>();
  readonly #address: string;

  constructor({ address }: Pick<TestService, 'address'>) {
    this.#address = address;
  }

  /** A client that is signed in already. */
  static async signedIn({ address, account }: Pick<TestService, 'address' | 'account'>): Promise<TestClient> {
    const client = new TestClient({ address });
    const { email, password } = account;
    const { status } = await client.post('/auth/login', { email, password });
    if (status !== 200) throw new Error(`Signing in was answered with ${status}`);
    return client;
  }

  get = (path: string) => this.#json('GET', path);
  post = (path: string, body: unknown = {}) => this.#json('POST', path, body);
  put = (path: string, body: unknown) => this.#json('PUT', path, body);
  patch = (path: string, body: unknown) => this.#json('PATCH', path, body);
  delete = (path: string) => this.#json('DELETE', path);

  async fetch(path: string, init: RequestInit = {}): Promise<Response> {
    const headers = new Headers(init.headers);
    headers.set('Cookie', [...this.cookies].map(([name, value]) => `${name}=${value}`).join('; '));
    const response = await fetch(new URL(path, this.#address), { ...init, headers });
    for (const cookie of response.headers.getSetCookie()) {
      const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(cookie) ?? [];
      if (value) this.cookies.set(name, value);
      else this.cookies.delete(name);
    }
    return response;
  }

  async #json(method: string, path: string, body?: unknown): Promise<TestAnswer> {
    const response = await this.fetch(path, {
      method,
      headers: { 'Content-Type': 'application/json' },
      body: body === undefined ? undefined : JSON.stringify(body),
    });
    return { status: response.status, headers: response.headers, body: await response.json() };
  }
}
