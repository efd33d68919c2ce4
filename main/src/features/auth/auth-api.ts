import type { APIClient } from '#shared/http/api-client.ts';
import type { Credentials } from '#shared/ipc/namespaces/auth.ts';
import type { User } from '#shared/service-api/accounts.ts';

/** Whoever starts the application waits for it. */
const SESSION_CHECK_TIME_LIMIT_MS = 10_000;

/** The calls that make up a sign-in. Users come as the service sent them, unchecked. */
export class AuthApi {
  readonly #client: APIClient;

  /** The client must not renew sign-ins by itself: it would do so through these calls. */
  constructor(noRetryApiClient: APIClient) {
    this.#client = noRetryApiClient;
  }

  /** The link that ends the sign-in brings the state back. */
  getGoogleOAuthUrl(language: string, state: string): Promise<{ authorization_url: string }> {
    return this.#client.get('/auth/google/login', { searchParams: { language, state } });
  }

  getUser(): Promise<User> {
    return this.#client.get('/users/me', { timeLimitMs: SESSION_CHECK_TIME_LIMIT_MS });
  }

  login({ email, password }: Credentials): Promise<{ user: User }> {
    return this.#client.post('/auth/login', { email, password });
  }
}
