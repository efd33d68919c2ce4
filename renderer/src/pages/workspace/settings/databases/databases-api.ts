import { useQuery } from '@tanstack/react-query';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { troubleOf } from '#renderer/shared/account/missing-user.tsx';
import { afterTrouble, queryClient } from '#renderer/shared/account/query-client.tsx';
import { APIError } from '#shared/http/api-error.ts';
import {
  DatabaseFailure,
  type DatabaseServer,
  type DatabaseServerListing,
  type DatabaseSignIn,
} from '#shared/service-api/databases.ts';

const SERVERS = '/databases/servers';
const QUERY_KEY = ['database-servers'];
/** How often the list is read while a database is being prepared. */
const PREPARING_INTERVAL_MS = 2000;

export function useDatabaseServers() {
  return useQuery({
    queryKey: QUERY_KEY,
    queryFn: () => rendererApiClient.get<DatabaseServerListing>(SERVERS),
    // Most refusals are final, and tell what to do.
    retry: false,
    refetchInterval: (query) => (isPreparing(query.state.data) ? PREPARING_INTERVAL_MS : afterTrouble(query)),
  });
}

function isPreparing(listing: DatabaseServerListing | undefined): boolean {
  return (
    listing?.servers.some(({ databases }) => databases.some(({ state }) => state === 'collecting')) ?? false
  );
}

/** Plain calls: a mutation of the query client would keep the password for minutes. */
export const databasesApi = {
  signIn: (id: string, account: DatabaseSignIn) =>
    listAnew(rendererApiClient.put<DatabaseServer>(`${pathOf(id)}/account`, account)),
  check: (id: string) => listAnew(rendererApiClient.post<DatabaseServer>(`${pathOf(id)}/check`)),
  disconnect: (id: string) => listAnew(rendererApiClient.delete<DatabaseServer>(`${pathOf(id)}/account`)),
};

const pathOf = (id: string) => `${SERVERS}/${encodeURIComponent(id)}`;

async function listAnew(change: Promise<DatabaseServer>): Promise<DatabaseServer> {
  try {
    const changed = await change;
    // A list on its way may tell of the time before.
    await queryClient.cancelQueries({ queryKey: QUERY_KEY });
    queryClient.setQueryData<DatabaseServerListing>(QUERY_KEY, (listing) => {
      const servers = listing?.servers.map((server) => (server.id === changed.id ? changed : server));
      return servers && { servers };
    });
    return changed;
  } catch (error) {
    // The service may have done it all the same.
    void queryClient.invalidateQueries({ queryKey: QUERY_KEY });
    throw error;
  }
}

const refusals = {
  databases_disabled: 'serverDisabled',
  databases_not_allowed: 'accessDenied',
  database_sign_in_refused: 'signInRefused',
  database_unreachable: 'statusHelp.unavailable',
} as const satisfies Record<DatabaseFailure['error_code'], string>;

const troubles = {
  sessionExpired: 'loginRequired',
  noConnection: 'networkUnavailable',
  serviceFailing: undefined,
} as const;

/** The text that says why a call failed, where it is known. */
export function reasonOf(error: unknown) {
  if (!(error instanceof APIError)) return troubles[troubleOf(error)];
  const failure = DatabaseFailure.safeParse(error.details);
  if (failure.success) return refusals[failure.data.error_code];
  return error.status === 403 ? 'accessDenied' : troubles[troubleOf(error)];
}
