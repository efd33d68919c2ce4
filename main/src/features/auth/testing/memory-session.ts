import type { Cookie, CookiesSetDetails, Session } from 'electron';

/** An in-memory session with cookies that are sent along with requests. */
export class MemorySession {
  readonly stored = new Map<string, Cookie>();
  flushed = true;

  readonly cookies = {
    get: async ({ name }: { name?: string }) =>
      [...this.stored.values()].filter((cookie) => cookie.name === name),
    set: async ({ name = '', value = '', sameSite = 'unspecified', ...details }: CookiesSetDetails) => {
      this.stored.set(name, { ...details, name, value, sameSite });
      this.flushed = false;
    },
    flushStore: async () => {
      this.flushed = true;
    },
  };

  clearStorageData = async () => {
    this.stored.clear();
    this.flushed = false;
  };

  fetch = async (url: string, init: RequestInit): Promise<Response> => {
    const headers = new Headers(init.headers);
    headers.set('Cookie', [...this.stored.values()].map(({ name, value }) => `${name}=${value}`).join('; '));
    const response = await fetch(url, { ...init, headers });
    for (const line of response.headers.getSetCookie()) {
      const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(line) ?? [];
      if (value) await this.cookies.set({ url, name, value });
      else this.stored.delete(name);
    }
    return response;
  };

  /** Implements only what the sign-in uses of Electron's `Session`. */
  get asSession(): Session {
    return this as unknown as Session;
  }
}
