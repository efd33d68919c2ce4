import { session } from 'electron';
import { APIClient, type FetchFunction } from '#shared/http/api-client.ts';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import { RetryingAPIClient } from './retrying-client.ts';

type ServiceSettings = Pick<BuildSettings, 'apiBaseUrl' | 'sharedSessionPartition'>;

/** For the calls that make up a sign-in: what wraps them would call them again. */
export function createNoRetryApiClient(settings: ServiceSettings): APIClient {
  return new APIClient(settings.apiBaseUrl, sharedSessionFetch(settings));
}

/** For every other call. */
export function createApiClient(settings: ServiceSettings, reauthenticate: () => Promise<void>): APIClient {
  return new RetryingAPIClient({
    baseURL: settings.apiBaseUrl,
    fetch: sharedSessionFetch(settings),
    reauthenticate,
  });
}

/** The windows' session holds the cookies that say who calls. */
export function sharedSessionFetch({ sharedSessionPartition }: ServiceSettings): FetchFunction {
  const sharedSession = session.fromPartition(sharedSessionPartition);
  return (url, init) => sharedSession.fetch(url, init);
}
