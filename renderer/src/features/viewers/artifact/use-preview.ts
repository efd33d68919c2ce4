import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { afterTrouble, hasFailed } from '#renderer/shared/account/query-client.tsx';
import type { ArtifactPreview } from '#shared/service-api/artifacts.ts';

const POLL_MS = 1500;
const PATIENCE_MS = 120_000;

interface ArtifactFile {
  conversationId: string;
  artifactId: string;
  filename: string;
}

/** Asks for a preview until the service has made it, or for two minutes. */
export function usePreview(file: ArtifactFile, downloadUrl: string | undefined) {
  const { conversationId, artifactId, filename } = file;
  const [askedAt, setAskedAt] = useState(() => Date.now());
  const [isTakingLonger, setIsTakingLonger] = useState(false);

  const query = useQuery({
    queryKey: ['artifact-preview', conversationId, artifactId, filename, downloadUrl],
    queryFn: ({ signal }) => fetchArtifactPreview(file, signal),
    placeholderData: keepPreviousData,
    retry: false,
    refetchOnWindowFocus: false,
    refetchInterval: (asked) =>
      isInTheMaking(asked.state.data) && Date.now() - askedAt < PATIENCE_MS ? POLL_MS : afterTrouble(asked),
    refetchIntervalInBackground: true,
  });

  useEffect(() => {
    setIsTakingLonger(false);
    const timer = setTimeout(() => setIsTakingLonger(true), askedAt + PATIENCE_MS - Date.now());
    return () => clearTimeout(timer);
  }, [askedAt]);

  const askAgain = () => {
    setAskedAt(Date.now());
    void query.refetch();
  };
  return { preview: query.data, hasFailed: hasFailed(query), isTakingLonger, askedAt, askAgain };
}

function isInTheMaking(preview: ArtifactPreview | undefined): boolean {
  return preview?.status === 'pending' || preview?.status === 'processing';
}

/** What the service can show of a file that it made. */
function fetchArtifactPreview(
  { conversationId, artifactId, filename }: ArtifactFile,
  signal: AbortSignal,
): Promise<ArtifactPreview> {
  const path = `${conversationId}/${artifactId}/${encodeURIComponent(filename)}`;
  return rendererApiClient.get(`/core/llm/agent/artifact-previews/${path}`, { signal });
}
