import { session } from 'electron';
import { APIClient, type FetchFunction } from '#shared/http/api-client.ts';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import { RetryingAPIClient } from './retrying-client.ts';

type ServiceSettings = Pick<BuildSettings, 'apiBaseUrl' | 'sharedSessionPartition'>;

/** For sign-in requests. The retrying client would trigger another sign-in on a 401. */
export function createNoRetryApiClient(settings: ServiceSettings): APIClient {
  return new APIClient(settings.apiBaseUrl, sharedSessionFetch(settings));
}

/** For all other requests. */
export function createApiClient(settings: ServiceSettings, reauthenticate: () => Promise<void>): APIClient {
  return new RetryingAPIClient({
    baseURL: settings.apiBaseUrl,
    fetch: sharedSessionFetch(settings),
    reauthenticate,
  });
}

/** Uses the session of the windows, which holds the sign-in cookies. */
export function sharedSessionFetch({ sharedSessionPartition }: ServiceSettings): FetchFunction {
  const sharedSession = session.fromPartition(sharedSessionPartition);
  return (url, init) => sharedSession.fetch(url, init);
}
