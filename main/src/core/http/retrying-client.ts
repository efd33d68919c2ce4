/*
 * Wraps each request in a loop that sends it again when another try may help. A first 401 renews
 * the sign-in and repeats the request at once, while transient errors are repeated after growing
 * delays. Other errors, and those left when the tries are used up, go to the caller.
 */
import { AppError, errorKeyOf } from '#shared/errors/app-error.ts';
import { APIClient, type FetchFunction, type RequestOptions } from '#shared/http/api-client.ts';
import { APIError } from '#shared/http/api-error.ts';
import { Reauthentication } from '#shared/http/reauthentication.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { pause } from '../async/pause.ts';

const log = areaLog('API_CLIENT');

const RETRYABLE_CODES: readonly number[] = [404, 408, 429, 500, 502, 503, 504];
/**
 * Retries after the first attempt, so transient errors allow three attempts in all.
 */
const MAX_RETRIES = 2;
const BASE_DELAY_MS = 300;

export interface RetryingAPIClientOptions {
  baseURL: string;
  fetch: FetchFunction;
  /** Renews the sign-in after a 401; rejects when that fails. */
  reauthenticate: () => Promise<void>;
}

/** Retries after transient errors, and renews an expired sign-in. */
export class RetryingAPIClient extends APIClient {
  readonly #reauthentication: Reauthentication;

  constructor({ baseURL, fetch, reauthenticate }: RetryingAPIClientOptions) {
    super(baseURL, fetch);
    this.#reauthentication = new Reauthentication(reauthenticate);
  }

  override async fetch(path: string, options: RequestOptions = {}): Promise<Response> {
    let attempt = 0;
    let reauthenticated = false;
    while (true) {
      // Read before sending, so that a late 401 can be matched to a renewal that happened since,
      // without starting another.
      const { round } = this.#reauthentication;
      try {
        return await super.fetch(path, options);
      } catch (error) {
        // Renews once per call; a second 401 is thrown, as it isn't retryable. The renewal uses up
        // no retry: 500, 401, 500, 200 succeeds after delays of 300 and 600 ms.
        if (!reauthenticated && error instanceof APIError && error.status === 401) {
          await this.#reauthenticate(round, error);
          reauthenticated = true;
          continue;
        }
        // `sendOnce` is checked after the 401 case, so a refused request is still repeated after a
        // renewal.
        if (options.sendOnce || !isTransient(error)) throw error;
        if (attempt === MAX_RETRIES) {
          log.error('최대 재시도 횟수 초과', { url: path, attempts: attempt + 1 });
          throw error;
        }
        await this.#waitBeforeRetry(path, error, attempt, options.signal);
        attempt++;
      }
    }
  }

  async #reauthenticate(round: number, refusal: APIError): Promise<void> {
    log.warn('401 응답 수신, 저장소 토큰 기반 재인증 시도');
    try {
      await this.#reauthentication.renewSince(round);
    } catch (error) {
      log.error('인증토큰 삽입 후 재시도 실패', error);
      // The caller gets the original 401, while the reason for the failed renewal is only logged.
      throw refusal;
    }
    log.info('인증토큰 재발급 성공, 원 요청 재시도');
  }

  async #waitBeforeRetry(
    url: string,
    error: AppError,
    attempt: number,
    signal?: AbortSignal | null,
  ): Promise<void> {
    const delayMs = BASE_DELAY_MS * 2 ** attempt;
    const status = error instanceof APIError ? error.status : undefined;
    log.warn('재시도 대기', { url, status, attempt, delayMs });
    try {
      // Aborting ends the delay early, so a cancelled call doesn't wait it out.
      await pause(delayMs, signal ?? undefined);
    } catch (reason) {
      // The last error says more than "timed out".
      throw signal?.reason?.name === 'TimeoutError' ? error : reason;
    }
  }
}

function isTransient(error: unknown): error is AppError {
  if (error instanceof APIError) return RETRYABLE_CODES.includes(error.status);
  return error instanceof AppError && errorKeyOf(error) === 'APIClient:Network';
}
