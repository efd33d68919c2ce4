import { z } from 'zod';

/** `revision` counts every change, `current_version` the states that were kept to go back to. */
export const Canvas = z.object({
  canvas_id: z.number().int(),
  conversation_id: z.number().int(),
  title: z.string(),
  /** HTML whose blocks carry ids in `data-nid`. */
  content: z.string(),
  revision: z.number().int(),
  current_version: z.number().int(),
  updated_at: z.string(),
});
export type Canvas = z.infer<typeof Canvas>;

export const SaveCanvasRequest = z.object({ content: z.string(), base_revision: z.number().int() });
export type SaveCanvasRequest = z.infer<typeof SaveCanvasRequest>;

export const SaveCanvasAnswer = z.object({
  stamped_html: z.string(),
  revision: z.number().int(),
  current_version: z.number().int(),
});
export type SaveCanvasAnswer = z.infer<typeof SaveCanvasAnswer>;

/** How the canvas stands, after a restored version or beside the `detail` of a conflict (409). */
export const CanvasState = Canvas.pick({ content: true, revision: true, current_version: true });
export type CanvasState = z.infer<typeof CanvasState>;

export const CanvasVersion = z.object({
  version: z.number().int(),
  /** `ai_mirror` is a document that the agent wrote, `ai` one that it changed. */
  source: z.enum(['ai', 'ai_mirror', 'restore', 'user']),
  created_at: z.string(),
  previous_version: z.number().int().nullable(),
  char_count: z.number().int(),
  title: z.string(),
  restored_from: z.number().int().optional(),
});
export type CanvasVersion = z.infer<typeof CanvasVersion>;

/** Newest first; `next_before` is there while older ones follow. */
export const CanvasVersionListing = z.object({
  versions: z.array(CanvasVersion),
  current_version: z.number().int(),
  next_before: z.number().int().optional(),
});
export type CanvasVersionListing = z.infer<typeof CanvasVersionListing>;

export const CanvasVersionContent = CanvasVersion.extend({ content: z.string() });
export type CanvasVersionContent = z.infer<typeof CanvasVersionContent>;

export const KeepVersionRequest = z.object({ base_revision: z.number().int() });
export type KeepVersionRequest = z.infer<typeof KeepVersionRequest>;

export const KeepVersionAnswer = z.object({ version: z.number().int() });
export type KeepVersionAnswer = z.infer<typeof KeepVersionAnswer>;

export const RestoreVersionRequest = z.object({ expected_version: z.number().int() });
export type RestoreVersionRequest = z.infer<typeof RestoreVersionRequest>;

/** Without a version the canvas as it stands; the title becomes the file's name. */
export const ExportCanvasQuery = z.object({
  format: z.enum(['pdf', 'docx', 'md']),
  version: z.coerce.number().int().optional(),
  title: z.string().optional(),
});
export type ExportCanvasQuery = z.infer<typeof ExportCanvasQuery>;
