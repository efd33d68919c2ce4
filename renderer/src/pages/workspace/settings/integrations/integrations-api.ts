/*
 * Reads, connects and disconnects the outside integrations over the service API. Both cards watch
 * one cached list under one query key, and each picks its own record from it with a find function.
 * Connecting only fetches an address, which openInBrowser hands to the system; the new record
 * turns up when the list is read again. Disconnecting invalidates the list, so both cards see the
 * change.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { afterTrouble, queryClient } from '#renderer/shared/account/query-client.tsx';
import type {
  ConnectIntegrationAnswer,
  Integration,
  IntegrationListing,
} from '#shared/service-api/integrations.ts';

const INTEGRATIONS_QUERY_KEY = ['integrations'];

/** How often the list is read while somebody agrees in the browser, which tells this page nothing. */
const WAITING_INTERVAL_MS = 2000;

const getIntegrations = () => rendererApiClient.get<IntegrationListing>('/integrations');
const connect = (provider: Integration['provider']) =>
  rendererApiClient.get<ConnectIntegrationAnswer>(`/integrations/${provider}/mcp/connect`);
/**
 * Removes the record of the given kind, so a caller passes on the auth_type of the record it
 * shows. A rest_oauth record thus ends in ?auth_type=rest_oauth, and mcp_oauth stands in when none
 * is given.
 */
const disconnectNotionMcp = ({ authType = 'mcp_oauth' }: { authType?: Integration['auth_type'] }) =>
  rendererApiClient.delete('/integrations/notion', { searchParams: { auth_type: authType } });

/** Either way of connecting it counts, whatever has become of the connection. */
function findNotionMcpIntegration({ integrations }: IntegrationListing): Integration | null {
  const isNotion = ({ provider, auth_type }: Integration) =>
    provider === 'notion' && (auth_type === 'mcp_oauth' || auth_type === 'rest_oauth');
  return integrations.find(isNotion) ?? null;
}

function findKelbrinIntegration({ integrations }: IntegrationListing): Integration | null {
  const isKelbrin = ({ provider, auth_type }: Integration) =>
    provider === 'kelbrin' && auth_type === 'mcp_oauth';
  return integrations.find(isKelbrin) ?? null;
}

/**
 * The data is undefined until the list has first been read, and null once it has been read without
 * a match. The Kelbrin hook relies on that difference to keep its button disabled.
 */
function useIntegration(find: (listing: IntegrationListing) => Integration | null, isWaiting: boolean) {
  return useQuery({
    queryKey: INTEGRATIONS_QUERY_KEY,
    queryFn: getIntegrations,
    select: find,
    refetchInterval: isWaiting ? WAITING_INTERVAL_MS : afterTrouble,
    // The browser may cover this window.
    refetchIntervalInBackground: true,
  });
}

const refetchIntegrations = () => queryClient.invalidateQueries({ queryKey: INTEGRATIONS_QUERY_KEY });

/** The outside sources that the agent may read for the user. */
export const integrationsApi = {
  useNotionMcpIntegration: ({ isWaiting }: { isWaiting: boolean }) =>
    useIntegration(findNotionMcpIntegration, isWaiting),
  useConnectNotionMcp: () => useMutation({ mutationFn: () => connect('notion') }),
  // The returned promise keeps the mutation pending until the list has been read again, so the
  // button does not come free while the old record still shows.
  useDisconnectNotionMcp: () =>
    useMutation({ mutationFn: disconnectNotionMcp, onSuccess: refetchIntegrations }),

  useKelbrinIntegration: ({ isWaiting }: { isWaiting: boolean }) =>
    useIntegration(findKelbrinIntegration, isWaiting),
  connectKelbrin: () => connect('kelbrin'),
  disconnectKelbrin: async () => {
    await rendererApiClient.delete('/integrations/kelbrin');
    await refetchIntegrations();
  },
};

/** Where the user agrees. */
export async function openInBrowser({ authorization_url }: ConnectIntegrationAnswer): Promise<void> {
  // A refusal comes back as a value, not a rejection. Throwing it lets the catch of each connect
  // function treat it like a failed request.
  const answer = await window.torvan.app.openExternal(authorization_url);
  if (!answer.ok) throw new Error(answer.error);
}
