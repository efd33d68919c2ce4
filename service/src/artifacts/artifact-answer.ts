import type { Artifact } from '#shared/service-api/artifacts.ts';
import type { StoredArtifact } from './artifact-store.ts';
import { formats } from './making/formats.ts';

/** The artifact as clients see it. */
export function artifactAnswer(artifact: StoredArtifact): Artifact {
  const { id, root_id, version, filename, format, size_bytes } = artifact;
  return {
    artifact_id: id,
    root_artifact_id: root_id,
    version_number: version,
    filename,
    kind: formats[format].kind,
    size_bytes,
    download_url: artifactPath('artifacts', artifact),
  };
}

export function artifactPath(
  part: 'artifacts' | 'artifact-previews',
  { conversation_id, id, filename }: StoredArtifact,
): string {
  return `/core/llm/agent/${part}/${conversation_id}/${id}/${encodeURIComponent(filename)}`;
}
