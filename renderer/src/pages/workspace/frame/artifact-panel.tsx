import { ArtifactPreview } from '#renderer/features/viewers/artifact/artifact-preview.tsx';
import type { PanelContentProps } from '../panels/panel-contents-context.ts';

export function ArtifactPanel({ panel }: PanelContentProps) {
  const { id, conversationId, artifactId, filename, ...artifact } = panel;
  if (!conversationId || !artifactId || !filename) return null;
  return <ArtifactPreview panelId={id} {...{ conversationId, artifactId, filename }} {...artifact} />;
}
