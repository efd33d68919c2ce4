import { updatePanel } from '#renderer/features/panels/panels.ts';

/** One version of a file that answers created. */
export interface ArtifactVersion {
  artifactId: string;
  filename: string;
  downloadUrl?: string;
  versionNumber: number;
  /** A presentation whose preview may differ from how it looks in the end. */
  isDraft?: boolean;
}

/** The notice after a panel has switched to another version, and the version that it offers. */
export type ArtifactVersionNotice =
  { kind: 'updated'; previous: ArtifactVersion } | { kind: 'previous'; latest: ArtifactVersion };

export function switchArtifactVersion(
  panelId: string,
  version: ArtifactVersion,
  versionNotice?: ArtifactVersionNotice,
): void {
  updatePanel({ id: panelId, type: 'artifact-preview' }, { ...version, versionNotice });
}

export function dismissArtifactVersionNotice(panelId: string): void {
  updatePanel({ id: panelId, type: 'artifact-preview' }, { versionNotice: undefined });
}
