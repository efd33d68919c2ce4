import i18next from 'i18next';
import { toast } from 'sonner';
import { asType, openPanelInPane, type Panel, panelMapAtom } from '#renderer/features/panels/panels.ts';
import {
  type ArtifactVersion,
  type ArtifactVersionNotice,
  switchArtifactVersion,
} from '#renderer/features/viewers/artifact/artifact-versions.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import type { Artifact } from '#shared/service-api/artifacts.ts';
import { knownMessages } from '../conversations/conversation-api.ts';

/** All versions of a file use the same panel. */
const panelIdOf = ({ root_artifact_id }: Artifact) => `artifact:${root_artifact_id}`;

const openPanelOf = (artifact: Artifact) =>
  asType('artifact-preview', pageStore.get(panelMapAtom).get(panelIdOf(artifact)));

/** Opens a file created by an answer. If another version is open, this one replaces it. */
export function openArtifact(artifact: Artifact, conversationId: string): void {
  const version = versionOf(artifact);
  const open = openPanelOf(artifact);
  const panel: Panel = {
    id: panelIdOf(artifact),
    type: 'artifact-preview',
    conversationId,
    rootArtifactId: String(artifact.root_artifact_id),
    ...version,
    versionNotice: open && noticeOf(version, open),
  };
  openPanelInPane({ panel, targetPane: 'main', replacesState: true });
}

/** Opens the version before this one, which an earlier answer of the conversation has made. */
export function openPreviousVersion(
  { root_artifact_id: root, version_number }: Artifact,
  conversationId: string,
): void {
  const previous = knownMessages(conversationId)
    .flatMap(({ artifacts = [] }) => artifacts)
    .find((each) => each.root_artifact_id === root && each.version_number === version_number - 1);
  if (previous) openArtifact(previous, conversationId);
  else toast.error(i18next.t('chat:artifactPreviousVersionMissing'));
}

/** Updates open files to the versions that an answer has just created. */
export function updateOpenArtifacts(artifacts: readonly Artifact[]): void {
  for (const artifact of artifacts) {
    const version = versionOf(artifact);
    const open = openPanelOf(artifact);
    if (open && version.versionNumber > open.versionNumber) {
      switchArtifactVersion(open.id, version, noticeOf(version, open));
    }
  }
}

function versionOf(artifact: Artifact): ArtifactVersion {
  const { artifact_id, filename, download_url, version_number, design } = artifact;
  return {
    artifactId: String(artifact_id),
    filename,
    downloadUrl: download_url,
    versionNumber: version_number,
    isDraft: design !== undefined,
  };
}

function noticeOf(
  version: ArtifactVersion,
  open: Panel<'artifact-preview'>,
): ArtifactVersionNotice | undefined {
  const { artifactId, filename, downloadUrl, versionNumber, isDraft, versionNotice } = open;
  const shown = { artifactId, filename, downloadUrl, versionNumber, isDraft };
  if (version.versionNumber === versionNumber) return versionNotice;
  return version.versionNumber > versionNumber
    ? { kind: 'updated', previous: shown }
    : { kind: 'previous', latest: shown };
}
