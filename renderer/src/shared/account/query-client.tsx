import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import type { ReactNode } from 'react';

/**
 * What this page knows of the service. Calls are made also while the machine counts as offline: a
 * service on the same machine can be reached, and signing out must end the session in every case.
 */
export const queryClient = new QueryClient({
  defaultOptions: {
    queries: { retry: 2, networkMode: 'always' },
    mutations: { retry: 0, networkMode: 'always' },
  },
});

export function QueryProvider({ children }: { children: ReactNode }) {
  return <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>;
}
