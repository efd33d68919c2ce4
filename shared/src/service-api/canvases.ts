import { z } from 'zod';

/** Identifies a save by its editor and its number among the saves of that editor. */
export const SaveId = z.object({ editor: z.string().max(64), number: z.number().int() });
export type SaveId = z.infer<typeof SaveId>;

/** `revision` increases with every change, `current_version` with every saved version. */
export const Canvas = z.object({
  canvas_id: z.number().int(),
  conversation_id: z.number().int(),
  title: z.string(),
  /** HTML whose blocks have ids in `data-nid`. */
  content: z.string(),
  revision: z.number().int(),
  current_version: z.number().int(),
  updated_at: z.string(),
  /**
   * The last save that the service has taken from each editor. An editor whose save got no answer learns from this
   * whether the content is based on it. Absent at services that don't keep the ids of saves.
   */
  latest_saves: z.array(SaveId).optional(),
});
export type Canvas = z.infer<typeof Canvas>;

export const SaveCanvasRequest = z.object({
  content: z.string(),
  base_revision: z.number().int(),
  save_id: SaveId.optional(),
});
export type SaveCanvasRequest = z.infer<typeof SaveCanvasRequest>;

export const SaveCanvasAnswer = z.object({
  stamped_html: z.string(),
  revision: z.number().int(),
  current_version: z.number().int(),
});
export type SaveCanvasAnswer = z.infer<typeof SaveCanvasAnswer>;

/** The current state of a canvas, returned after restoring a version and with a conflict (409). */
export const CanvasState = Canvas.pick({
  content: true,
  revision: true,
  current_version: true,
  latest_saves: true,
});
export type CanvasState = z.infer<typeof CanvasState>;

export const CanvasVersion = z.object({
  version: z.number().int(),
  /** `ai_mirror`: created by the agent; `ai`: changed by the agent. */
  source: z.enum(['ai', 'ai_mirror', 'restore', 'user']),
  created_at: z.string(),
  previous_version: z.number().int().nullable(),
  char_count: z.number().int(),
  title: z.string(),
  restored_from: z.number().int().optional(),
});
export type CanvasVersion = z.infer<typeof CanvasVersion>;

/** Newest first; `next_before` is set if there are older ones. */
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

/** Without a version the current state is exported. The title becomes the file name. */
export const ExportCanvasQuery = z.object({
  format: z.enum(['pdf', 'docx', 'md']),
  version: z.coerce.number().int().optional(),
  title: z.string().optional(),
});
export type ExportCanvasQuery = z.infer<typeof ExportCanvasQuery>;

const NodeId = z.number().int().positive();
const Offset = z.number().int().min(0);

/**
 * A selection in a canvas by block ids. Offsets count UTF-16 units of a block's text, in which nested blocks
 * are separated by line breaks. Rows and columns start at 0.
 */
export const CanvasSelectionTarget = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('block'), nid: NodeId }),
  z.object({ kind: z.literal('offset'), nid: NodeId, start_offset: Offset, end_offset: Offset }),
  /** From one block to a later sibling. Without offsets both are included completely. */
  z.object({
    kind: z.literal('block_range'),
    start: z.object({ nid: NodeId, offset: Offset.optional() }),
    end: z.object({ nid: NodeId, offset: Offset.optional() }),
  }),
  z.object({ kind: z.literal('cell'), nid: NodeId, row: Offset, col: Offset }),
  /** Without columns, whole rows. */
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

/** The part of a canvas that a question refers to, either to change it or to ask about it. */
export const CanvasContext = z.object({
  canvas_id: z.number().int(),
  /** The text of the selection as the user saw it. */
  selectedContent: z.string(),
  targets: z.array(CanvasSelectionTarget).min(1),
});
export type CanvasContext = z.infer<typeof CanvasContext>;
