import type { APIClient } from '#shared/http/api-client.ts';
import type { Credentials } from '#shared/ipc/namespaces/auth.ts';
import type { User } from '#shared/service-api/accounts.ts';

// Somebody waits for these answers, and the network may never bring one.
const SIGN_IN_TIME_LIMIT_MS = 30_000;
/** Shorter: whoever starts the application waits for it. */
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
    const signal = AbortSignal.timeout(SIGN_IN_TIME_LIMIT_MS);
    return this.#client.get('/auth/google/login', { searchParams: { language, state }, signal });
  }

  getUser(): Promise<User> {
    return this.#client.get('/users/me', { signal: AbortSignal.timeout(SESSION_CHECK_TIME_LIMIT_MS) });
  }

  login({ email, password }: Credentials): Promise<{ user: User }> {
    const signal = AbortSignal.timeout(SIGN_IN_TIME_LIMIT_MS);
    return this.#client.post('/auth/login', { email, password }, { signal });
  }
}
