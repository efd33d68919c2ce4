import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { hasFailed } from '#renderer/shared/account/query-client.tsx';
import { APIError } from '#shared/http/api-error.ts';
import { Evidence } from '#shared/service-api/evidence.ts';

/** The lines, rows or statements around the cited ones. Each "show more" uses the next number. */
const reaches = [100, 1000, 5000];

interface Wanted {
  /** Which of the places of a citation. */
  place?: number;
  /** So much around what is cited, instead of more and more. */
  reach?: number;
  /** Whether to look for pictures of the cited pages. */
  pages?: boolean;
}

export function useEvidence(
  conversationId: string,
  refId: string,
  { place = 0, reach: fixedReach, pages = false }: Wanted = {},
) {
  const [step, setStep] = useState(0);
  const reach = fixedReach ?? reaches[step];
  const query = useQuery({
    queryKey: ['evidence', conversationId, refId, place, reach, pages],
    queryFn: async ({ signal }) => {
      const path = `/core/conversations/${conversationId}/evidence/${encodeURIComponent(refId)}`;
      return Evidence.parse(
        await rendererApiClient.get(path, { searchParams: { place, reach, pages }, signal }),
      );
    },
    placeholderData: keepPreviousData,
    staleTime: Number.POSITIVE_INFINITY,
    retry: false,
  });
  return {
    evidence: query.data,
    hasFailed: hasFailed(query) && !query.data,
    /** The conversation has gone, or the service keeps no evidence. */
    isUnavailable: query.error instanceof APIError && query.error.status === 404,
    isLoading: query.isFetching,
    retry: () => void query.refetch(),
    showMore: step < reaches.length - 1 ? () => setStep(step + 1) : undefined,
  };
}
