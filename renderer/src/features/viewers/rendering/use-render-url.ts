import { useQuery } from '@tanstack/react-query';
import { useCallback } from 'react';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import type { RenderAnswer } from '#shared/service-api/documents.ts';

interface DocumentAddress {
  projectId: number | null;
  documentId: number;
  enabled: boolean;
}

/** The address of a document's rendering. It expires, so it is requested each time that the document is opened. */
export function useRenderUrl({ projectId, documentId, enabled }: DocumentAddress) {
  const path = `/v2/projects/${projectId}/documents/${documentId}/render`;
  const renderUrlQuery = useQuery({
    queryKey: ['document-render-url', projectId, documentId],
    queryFn: ({ signal }) => rendererApiClient.get<RenderAnswer>(path, { signal }),
    enabled,
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 0,
  });
  /** Requests a new address, for viewers that are still reading when it expires. */
  const renewRenderUrl = useCallback(
    async () => (await rendererApiClient.get<RenderAnswer>(path)).render_url,
    [path],
  );
  return { renderUrlQuery, renewRenderUrl };
}
