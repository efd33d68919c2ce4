import type { APIClient } from '#shared/http/api-client.ts';

/** The sign-in continues without the survey after this time. */
const TIME_LIMIT_MS = 10_000;

export class SurveyApi {
  readonly #client: APIClient;
  readonly #listingPath: string;

  constructor(apiClient: APIClient, listingPath: string) {
    this.#client = apiClient;
    this.#listingPath = listingPath;
  }

  /** The number of surveys that the user has answered. */
  getSurveys(): Promise<{ total_count: number }> {
    return this.#client.get(this.#listingPath, { timeLimitMs: TIME_LIMIT_MS });
  }
}
