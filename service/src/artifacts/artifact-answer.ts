import type { LanguageCode } from '#shared/i18n/language.ts';
import type { Artifact } from '#shared/service-api/artifacts.ts';
import type { StoredArtifact } from './artifact-store.ts';
import type { NewFile } from './artifacts.ts';
import { formats } from './making/formats.ts';

/** All presentations have the same. */
const design: Record<LanguageCode, string> = { ko: '기본', en: 'Plain' };

/** The artifact as clients see it. */
export function artifactAnswer(artifact: NewFile, language: LanguageCode): Artifact {
  const { id, root_id, version, filename, format, size_bytes, orientation } = artifact;
  return {
    artifact_id: id,
    root_artifact_id: root_id,
    version_number: version,
    filename,
    kind: formats[format].kind,
    size_bytes,
    ...(format === 'pptx' && { design: design[language] }),
    orientation,
    download_url: artifactPath('artifacts', artifact),
  };
}

export function artifactPath(
  part: 'artifacts' | 'artifact-previews',
  { conversation_id, id, filename }: StoredArtifact,
): string {
  return `/core/llm/agent/${part}/${conversation_id}/${id}/${encodeURIComponent(filename)}`;
}
