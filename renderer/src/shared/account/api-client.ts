import i18next from 'i18next';
import { AppError } from '#shared/errors/app-error.ts';
import { APIClient, type RequestOptions } from '#shared/http/api-client.ts';
import { APIError } from '#shared/http/api-error.ts';
import { Reauthentication } from '#shared/http/reauthentication.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { buildSettings } from '../config/build-settings.ts';
import { toError } from '../errors/ipc-failure.ts';
import { doubtServiceReach } from './service-reach.ts';

const log = areaLog('RENDERER_API');

/** Renews a sign-in that has run out through the main process, which alone holds what that takes. */
class RendererAPIClient extends APIClient {
  readonly #reauthentication = new Reauthentication(reauthenticate);

  override async fetch(path: string, init?: RequestOptions): Promise<Response> {
    const headers = new Headers(init?.headers);
    // What the service says to people stands in this window.
    if (i18next.language) headers.set('Accept-Language', i18next.language);
    try {
      return await this.#fetchSignedIn(path, { ...init, headers });
    } catch (error) {
      if (!(error instanceof APIError) && !isGivenUp(init?.signal)) doubtServiceReach();
      throw error;
    }
  }

  async #fetchSignedIn(path: string, options: RequestOptions): Promise<Response> {
    const { round } = this.#reauthentication;
    try {
      return await super.fetch(path, options);
    } catch (error) {
      if (!(error instanceof APIError) || error.status !== 401) throw error;
    }
    log.info('401 에러 발생, 재인증 시도');
    await this.#reauthentication.renewSince(round);
    log.info('재인증 성공, 요청 재시도');
    return super.fetch(path, options);
  }

  // The answers to these are not read, so that an empty one is no failure.

  async postWithoutResponse(path: string, body?: unknown, options?: RequestOptions): Promise<void> {
    await this.fetchInTime(path, { ...options, method: 'POST', body: JSON.stringify(body) });
  }

  async putWithoutResponse(path: string, body?: unknown, options?: RequestOptions): Promise<void> {
    await this.fetchInTime(path, { ...options, method: 'PUT', body: JSON.stringify(body) });
  }

  async patchWithoutResponse(path: string, body?: unknown, options?: RequestOptions): Promise<void> {
    await this.fetchInTime(path, { ...options, method: 'PATCH', body: JSON.stringify(body) });
  }

  async deleteWithoutResponse(path: string, options?: RequestOptions): Promise<void> {
    await this.fetchInTime(path, { ...options, method: 'DELETE' });
  }
}

export const rendererApiClient = new RendererAPIClient(() => buildSettings.apiBaseUrl);

/** By whoever asked; a limit of time says something of the service. */
function isGivenUp(signal: AbortSignal | null | undefined): boolean {
  return signal?.aborted === true && signal.reason?.name !== 'TimeoutError';
}

async function reauthenticate(): Promise<void> {
  const result = await window.torvan.auth.tryReauth();
  if (result.ok) return;
  throw new AppError({
    code: ['APIClient', 'ReauthUnavailable'],
    message: '인증 상태를 복구하지 못했습니다.',
    cause: toError(result),
  });
}
