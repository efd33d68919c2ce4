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

const NodeId = z.number().int().positive();
const Offset = z.number().int().min(0);

/**
 * A place in a canvas by the ids of its blocks. Offsets count UTF-16 units of a block's text, in which inner blocks stand
 * on lines of their own; rows and columns count from 0.
 */
export const CanvasSelectionTarget = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('block'), nid: NodeId }),
  z.object({ kind: z.literal('offset'), nid: NodeId, start_offset: Offset, end_offset: Offset }),
  /** From a point in one block to a point in a later one beside it; by default all of both. */
  z.object({
    kind: z.literal('block_range'),
    start: z.object({ nid: NodeId, offset: Offset.optional() }),
    end: z.object({ nid: NodeId, offset: Offset.optional() }),
  }),
  z.object({ kind: z.literal('cell'), nid: NodeId, row: Offset, col: Offset }),
  /** Without columns: whole rows. */
  z.object({
    kind: z.literal('cell_range'),
    nid: NodeId,
    start_row: Offset,
    end_row: Offset,
    start_col: Offset.optional(),
    end_col: Offset.optional(),
  }),
]);
export type CanvasSelectionTarget = z.infer<typeof CanvasSelectionTarget>;

/** What a question refers to in a canvas, to be changed or only asked about. */
export const CanvasContext = z.object({
  canvas_id: z.number().int(),
  /** As its user saw it. */
  selectedContent: z.string(),
  targets: z.array(CanvasSelectionTarget).min(1),
});
export type CanvasContext = z.infer<typeof CanvasContext>;
