import { useInfiniteQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import type { ResponsePiece, StoredResponse } from '#shared/service-api/conversations.ts';

/** Contains the length, because the response of a running call may still grow. */
export const responseKey = ({ id, length }: StoredResponse) => ['tool-response', id, length] as const;

/** Loads a stored response part by part. */
export function useStoredResponse(response: StoredResponse) {
  const { id, length } = response;
  const { data, isFetching, isError, refetch, hasNextPage, fetchNextPage } = useInfiniteQuery({
    queryKey: responseKey(response),
    queryFn: ({ pageParam, signal }) =>
      rendererApiClient.get<ResponsePiece>(`/core/tool-responses/${id}/${pageParam}`, { signal }),
    initialPageParam: 0,
    getNextPageParam: ({ text }, pieces) =>
      text && join(pieces).length < length ? pieces.length : undefined,
    staleTime: Number.POSITIVE_INFINITY,
  });
  const text = useMemo(() => data && join(data.pages), [data]);
  return {
    /** Undefined until the first part has been loaded. */
    text,
    hasMore: hasNextPage,
    isLoading: isFetching,
    hasFailed: isError && !isFetching,
    loadMore: () => void (data ? fetchNextPage() : refetch()),
  };
}

function join(pieces: readonly ResponsePiece[]): string {
  return pieces.map(({ text }) => text).join('');
}
