import type { APIClient } from '#shared/http/api-client.ts';
import type { Credentials } from '#shared/ipc/namespaces/auth.ts';
import type { User } from '#shared/service-api/accounts.ts';

/** The first window waits for this request. */
const SESSION_CHECK_TIME_LIMIT_MS = 10_000;

/** Requests of the sign-in itself. Users are returned as the service sent them, without validation. */
export class AuthApi {
  readonly #client: APIClient;

  /** Takes a client without automatic re-authentication, which would call this class again. */
  constructor(noRetryApiClient: APIClient) {
    this.#client = noRetryApiClient;
  }

  /** The service returns `state` in the link that completes the sign-in. */
  getGoogleOAuthUrl(language: string, state: string): Promise<{ authorization_url: string }> {
    return this.#client.get('/auth/google/login', { searchParams: { language, state } });
  }

  getUser(): Promise<User> {
    return this.#client.get('/users/me', { timeLimitMs: SESSION_CHECK_TIME_LIMIT_MS });
  }

  login({ email, password }: Credentials): Promise<{ user: User }> {
    return this.#client.post('/auth/login', { email, password });
  }

  changePassword(password: string): Promise<{ user: User }> {
    return this.#client.post('/auth/password/change', { password });
  }
}
