/*
 * Shows the preview of an artifact from the panel's fields, or nothing when the conversation, the
 * artifact id or the filename is missing or empty.
 */
import type { PanelContentProps } from '#renderer/features/panels/panel-contents-context.ts';
import { ArtifactPreview } from '#renderer/features/viewers/artifact/artifact-preview.tsx';

export function ArtifactPanel({ panel }: PanelContentProps) {
  const { id, conversationId, artifactId, filename, ...artifact } = panel;
  if (!conversationId || !artifactId || !filename) return null;
  return <ArtifactPreview panelId={id} {...{ conversationId, artifactId, filename }} {...artifact} />;
}
