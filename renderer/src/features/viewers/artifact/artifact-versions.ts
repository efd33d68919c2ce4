import { updatePanel } from '#renderer/features/panels/panels.ts';

/** One of the files that an answer made one after the other, each in place of the last. */
export interface ArtifactVersion {
  artifactId: string;
  filename: string;
  downloadUrl?: string;
  versionNumber: number;
}

/** What a panel says after it has changed to another version, and which one it offers. */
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
