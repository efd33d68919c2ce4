import { z } from 'zod';

/** A file created by an answer. The answer's text links to it as `[name](artifact:<artifact_id>)`. */
export const Artifact = z.object({
  artifact_id: z.number().int(),
  /** Id of its first version. */
  root_artifact_id: z.number().int(),
  version_number: z.number().int(),
  filename: z.string(),
  kind: z.enum(['pdf', 'docx', 'xlsx', 'csv', 'pptx', 'html', 'txt', 'image']),
  size_bytes: z.number().int(),
  /** Of a presentation that is a draft: the name of its design. */
  design: z.string().optional(),
  /** How the pages of a workbook lie when it is printed. */
  orientation: z.enum(['portrait', 'landscape']).optional(),
  /** A path of the service; requires the session cookies. */
  download_url: z.string(),
});
export type Artifact = z.infer<typeof Artifact>;

/** How to preview an artifact. The paths belong to the service and require the session cookies. */
export const ArtifactPreview = z.object({
  status: z.enum(['pending', 'processing', 'ready', 'failed', 'unavailable']),
  kind: z.enum(['text', 'table', 'excel', 'html', 'image', 'pdf']),
  text_content: z.string().optional(),
  text_format: z.enum(['markdown', 'plain']).optional(),
  /** The preview contains only the beginning. */
  truncated: z.boolean().optional(),
  table_url: z.string().optional(),
  excel_url: z.string().optional(),
  html_url: z.string().optional(),
  image_url: z.string().optional(),
  pdf_url: z.string().optional(),
  page_count: z.number().int().optional(),
});
export type ArtifactPreview = z.infer<typeof ArtifactPreview>;

/** The content of `table_url`. Row numbers start at 1 with the header. */
export const ArtifactTable = z.object({
  rows: z.array(z.array(z.string())),
  /** The last rows, if the table is not shown completely. */
  tail: z.array(z.array(z.string())),
  tail_start_row: z.number().int().nullable(),
  rows_total: z.number().int(),
  columns_total: z.number().int(),
  rows_truncated: z.boolean(),
  columns_truncated: z.boolean(),
});
export type ArtifactTable = z.infer<typeof ArtifactTable>;
