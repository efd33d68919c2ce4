import { hashKey } from '@tanstack/react-query';
import { queryClient } from './query-client.tsx';

/** Asks the service who is signed in; while it fails, the page says why nothing arrives. */
export const USER_QUERY_KEY = ['user'];

/** To be called when a call got no answer, or no valid sign-in: the page finds out at once what is wrong. */
export function doubtServiceReach(): void {
  // A question that has failed is asked again by itself.
  if (queryClient.getQueryState(USER_QUERY_KEY)?.status !== 'success') return;
  void queryClient.invalidateQueries({ queryKey: USER_QUERY_KEY }, { cancelRefetch: false });
}

/** Tells each time that the service answers again. Returns what ends it. */
export function onServiceBack(listener: () => void): () => void {
  let wasAway = false;
  return queryClient.getQueryCache().subscribe(({ query }) => {
    if (query.queryHash !== hashKey(USER_QUERY_KEY)) return;
    const { status, fetchStatus, fetchFailureCount } = query.state;
    if (fetchFailureCount > 0) wasAway = true;
    else if (wasAway && status === 'success' && fetchStatus === 'idle') {
      wasAway = false;
      listener();
    }
  });
}
