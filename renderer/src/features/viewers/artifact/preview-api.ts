import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import type { ArtifactPreview } from '#shared/service-api/artifacts.ts';

export interface ArtifactFile {
  conversationId: string;
  artifactId: string;
  filename: string;
}

/** What the service can show of a file that it made. */
export function fetchArtifactPreview(
  { conversationId, artifactId, filename }: ArtifactFile,
  signal: AbortSignal,
): Promise<ArtifactPreview> {
  const path = `${conversationId}/${artifactId}/${encodeURIComponent(filename)}`;
  return rendererApiClient.get(`/core/llm/agent/artifact-previews/${path}`, { signal });
}
