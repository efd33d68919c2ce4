import { z } from 'zod';

/** A file that an answer produced. The answer's text refers to it as `[name](artifact:<artifact_id>)`. */
export const Artifact = z.object({
  artifact_id: z.number().int(),
  /** The first of its versions. */
  root_artifact_id: z.number().int(),
  version_number: z.number().int(),
  filename: z.string(),
  kind: z.enum(['pdf', 'docx', 'xlsx', 'csv', 'html', 'txt', 'image']),
  size_bytes: z.number().int(),
  /** A path of the service; it wants the session's cookies. */
  download_url: z.string(),
});
export type Artifact = z.infer<typeof Artifact>;

/** How to show an artifact. The paths are the service's and want the session's cookies. */
export const ArtifactPreview = z.object({
  status: z.enum(['pending', 'processing', 'ready', 'failed', 'unavailable']),
  kind: z.enum(['text', 'table', 'excel', 'html', 'image', 'pdf']),
  text_content: z.string().optional(),
  text_format: z.enum(['markdown', 'plain']).optional(),
  /** Only the beginning is shown. */
  truncated: z.boolean().optional(),
  table_url: z.string().optional(),
  excel_url: z.string().optional(),
  html_url: z.string().optional(),
  image_url: z.string().optional(),
  pdf_url: z.string().optional(),
  page_count: z.number().int().optional(),
});
export type ArtifactPreview = z.infer<typeof ArtifactPreview>;

/** The file at `table_url`. Rows count from 1, the header being the first. */
export const ArtifactTable = z.object({
  rows: z.array(z.array(z.string())),
  /** The last rows of a table that is not shown whole. */
  tail: z.array(z.array(z.string())),
  tail_start_row: z.number().int().nullable(),
  rows_total: z.number().int(),
  columns_total: z.number().int(),
  rows_truncated: z.boolean(),
  columns_truncated: z.boolean(),
});
export type ArtifactTable = z.infer<typeof ArtifactTable>;
