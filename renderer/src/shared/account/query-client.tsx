import {
  focusManager,
  type Query,
  QueryClient,
  QueryClientProvider,
  type UseQueryResult,
} from '@tanstack/react-query';
import type { ReactNode } from 'react';
import { codeOfError } from '#shared/errors/error-text.ts';

const TRY_AGAIN_MS = 5000;

/** The network's troubles, and the service's own. */
const PASSING = /^(APIClient:(Network|JsonParse)|API:HTTP:(5\d\d|408|429))$/;

/**
 * What this page knows of the service. Calls are made also while the machine counts as offline: a
 * service on the same machine can be reached, and signing out must end the session in every case.
 */
export const queryClient = new QueryClient({
  defaultOptions: {
    queries: { retry: 2, networkMode: 'always', refetchInterval: afterTrouble },
    mutations: { retry: 0, networkMode: 'always' },
  },
});

// Windows that stand beside each other stay visible all along: only the focus tells which one people come back to.
focusManager.setEventListener((lookAgain) => {
  const onReturn = () => lookAgain();
  const listeners = new AbortController();
  for (const event of ['focus', 'visibilitychange'])
    globalThis.addEventListener?.(event, onReturn, { signal: listeners.signal });
  return () => listeners.abort();
});

/** When to ask again by itself, so that what is on view comes back with the service. */
export function afterTrouble<Data, Key extends readonly unknown[]>({
  state: { error },
}: Query<Data, Error, Data, Key>): number | false {
  return isPassing(error) && TRY_AGAIN_MS;
}

/** Whether asking again may help. */
export function isPassing(error: unknown): boolean {
  return PASSING.test(codeOfError(error) ?? '');
}

/** Nothing has been read yet, and that not because it was never tried: trying again changes nothing on view. */
export function hasFailed(
  query: Pick<UseQueryResult, 'data' | 'errorUpdateCount' | 'isPlaceholderData'>,
): boolean {
  return (query.data === undefined || query.isPlaceholderData) && query.errorUpdateCount > 0;
}

export function QueryProvider({ children }: { children: ReactNode }) {
  return <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>;
}
