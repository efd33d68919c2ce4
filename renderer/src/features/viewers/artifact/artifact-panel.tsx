/*
 * Describes the panel in which an artifact is previewed: its name, icon, content and the state
 * that can be stored. The type declaration and the schema below have to be changed together.
 */
import { z } from 'zod';
import type { PanelKind } from '#renderer/features/panels/panel-kinds.ts';
import { fileGroupOf } from '#renderer/shared/components/icons/file-group.ts';
import { FileTypeIcon } from '#renderer/shared/components/icons/file-type-icon.tsx';
import { ArtifactPreview } from './artifact-preview.tsx';
import type { ArtifactVersion, ArtifactVersionNotice } from './artifact-versions.ts';

/**
 * Merges into the interface of the panels module, so that `openPanel` and the like know the fields
 * of this type.
 */
declare module '#renderer/features/panels/panels.ts' {
  interface PanelStates {
    'artifact-preview': ArtifactVersion & {
      conversationId: string;
      /** The first version of the file; its versions share one panel. */
      rootArtifactId?: string;
      versionNotice?: ArtifactVersionNotice;
    };
  }
}

/**
 * `id` and `type` belong to the panel; all other fields go to the preview as props. The schema
 * does not list `versionNotice`, so parsing drops it.
 */
export const artifactPanelKind: PanelKind<'artifact-preview'> = {
  name: ({ filename }) => filename,
  icon: ({ filename }) => <FileTypeIcon group={fileGroupOf(filename)} />,
  Content: ({ panel: { id, type, ...artifact } }) => <ArtifactPreview panelId={id} {...artifact} />,
  storedState: z.object({
    conversationId: z.string(),
    artifactId: z.string(),
    filename: z.string(),
    rootArtifactId: z.string().optional(),
    versionNumber: z.number(),
    isDraft: z.boolean().optional(),
  }),
  keeper: null,
};
