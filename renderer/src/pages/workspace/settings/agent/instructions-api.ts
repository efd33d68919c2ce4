import { useQuery } from '@tanstack/react-query';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { afterTrouble, queryClient } from '#renderer/shared/account/query-client.tsx';
import { APIError } from '#shared/http/api-error.ts';
import type { Instructions, InstructionsRequest } from '#shared/service-api/instructions.ts';

const PATH = '/users/me/instructions';
const QUERY_KEY = ['instructions'];

export function useInstructions() {
  const query = useQuery({
    queryKey: QUERY_KEY,
    queryFn: () => rendererApiClient.get<Instructions>(PATH),
    retry: false,
    refetchInterval: afterTrouble,
  });
  /** Older services keep none. */
  const isOffered = !(query.error instanceof APIError && query.error.status === 404);
  return { ...query, isOffered };
}

export async function saveInstructions(request: InstructionsRequest): Promise<void> {
  const saved = await rendererApiClient.put<Instructions>(PATH, request);
  // An answer on its way may tell of the time before.
  await queryClient.cancelQueries({ queryKey: QUERY_KEY });
  queryClient.setQueryData(QUERY_KEY, saved);
}
