import type { APIClient } from '#shared/http/api-client.ts';

/** A sign-in waits for the listing, but goes on without it. */
const TIME_LIMIT_MS = 10_000;

export class SurveyApi {
  readonly #client: APIClient;
  readonly #listingPath: string;

  constructor(apiClient: APIClient, listingPath: string) {
    this.#client = apiClient;
    this.#listingPath = listingPath;
  }

  /** How many survey answers the signed-in user has given. */
  getSurveys(): Promise<{ total_count: number }> {
    return this.#client.get(this.#listingPath, { timeLimitMs: TIME_LIMIT_MS });
  }
}
