import type { Session } from 'electron';
import { AppError } from '#shared/errors/app-error.ts';
import { componentLog } from '../../core/diagnostics/component-log.ts';
import { toErrorContext } from './error-context.ts';
import type { StoredCookie } from './vault/stored-cookie.ts';

export interface SignIn {
  refreshCookie?: StoredCookie;
  accessCookie?: StoredCookie;
}

/** Reads and writes the two sign-in cookies of the shared session. */
export class SignInCookies {
  readonly #log = componentLog('auth', 'auth-service');
  readonly #session: Pick<Session, 'cookies' | 'clearStorageData'>;
  readonly #apiBaseUrl: string;
  readonly #secure: boolean;

  constructor(session: Pick<Session, 'cookies' | 'clearStorageData'>, apiBaseUrl: string) {
    this.#session = session;
    this.#apiBaseUrl = apiBaseUrl;
    this.#secure = new URL(apiBaseUrl).protocol === 'https:';
  }

  async read(): Promise<SignIn> {
    try {
      const [refreshCookie, accessCookie] = await Promise.all(
        ['refresh_token', 'access_token'].map(this.#find),
      );
      return { refreshCookie, accessCookie };
    } catch (cause) {
      this.#log.error('session_cookie_read_failed', { error: toErrorContext(cause) });
      throw new AppError({ code: ['Auth', 'CookieRead'], message: '쿠키 조회 실패', cause });
    }
  }

  /** Without an expiry date it is a session cookie, which Chromium does not write to disk. */
  async write({ name, value }: Pick<StoredCookie, 'name' | 'value'>): Promise<void> {
    const cookie = {
      name,
      path: '/',
      httpOnly: true,
      secure: this.#secure,
      sameSite: this.#secure ? 'no_restriction' : 'lax',
    } as const;
    try {
      await this.#session.cookies.set({ ...cookie, url: this.#apiBaseUrl, value });
    } catch (cause) {
      this.#log.error('stored_cookie_set_failed', { cookieName: name, error: toErrorContext(cause) });
      const redacted = { ...cookie, hasValue: value !== '' };
      throw new AppError({ code: ['Auth', 'CookieSet'], message: '쿠키 삽입 실패', cookie: redacted, cause });
    }
  }

  async writeAll({ refreshCookie, accessCookie }: SignIn): Promise<void> {
    if (refreshCookie) await this.write(refreshCookie);
    if (accessCookie) await this.write(accessCookie);
  }

  /** Removes all cookies of the session. They are flushed, because the process may exit right after. */
  async clear(): Promise<void> {
    await this.#session.clearStorageData({ storages: ['cookies'] });
    await this.#session.cookies.flushStore();
  }

  readonly #find = async (name: string): Promise<StoredCookie | undefined> => {
    const [cookie] = await this.#session.cookies.get({ name });
    if (!cookie) return undefined;
    const { value, secure = false, sameSite } = cookie;
    return { name, value, path: '/', secure, httpOnly: true, sameSite };
  };
}
