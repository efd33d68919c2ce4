import {
  type ArtifactVersion,
  type ArtifactVersionNotice,
  openPanelInPane,
  type Panel,
  panelMapAtom,
  switchArtifactVersion,
} from '#renderer/features/panels/panels.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import type { Artifact } from '#shared/service-api/artifacts.ts';

/** The versions of a file share one panel. */
const panelIdOf = ({ root_artifact_id }: Artifact) => `artifact:${root_artifact_id}`;

/** Shows a file that an answer made. Where another version of it is open, it takes that one's place. */
export function openArtifact(artifact: Artifact, conversationId: string): void {
  const id = panelIdOf(artifact);
  const version = versionOf(artifact);
  const open = pageStore.get(panelMapAtom).get(id);
  const panel: Panel = {
    id,
    type: 'artifact-preview',
    label: artifact.filename,
    conversationId,
    rootArtifactId: String(artifact.root_artifact_id),
    ...version,
    versionNotice: open && noticeOf(version, open),
  };
  openPanelInPane({ panel, targetPane: 'main' });
}

/** Files that are on view go on to the versions that an answer has made of them. */
export function updateOpenArtifacts(artifacts: readonly Artifact[]): void {
  for (const artifact of artifacts) {
    const id = panelIdOf(artifact);
    const version = versionOf(artifact);
    const open = pageStore.get(panelMapAtom).get(id);
    if (open && version.versionNumber > (open.versionNumber ?? 1)) {
      switchArtifactVersion(id, version, noticeOf(version, open));
    }
  }
}

function versionOf({ artifact_id, filename, download_url, version_number }: Artifact): ArtifactVersion {
  const artifactId = String(artifact_id);
  return { artifactId, filename, downloadUrl: download_url, versionNumber: version_number };
}

function noticeOf(version: ArtifactVersion, open: Panel): ArtifactVersionNotice | undefined {
  const { artifactId = '', filename = '', downloadUrl, versionNumber = 1, versionNotice } = open;
  const shown = { artifactId, filename, downloadUrl, versionNumber };
  if (version.versionNumber === versionNumber) return versionNotice;
  return version.versionNumber > versionNumber
    ? { kind: 'updated', previous: shown }
    : { kind: 'previous', latest: shown };
}
