import { z } from 'zod';
import { Citation, Region, TextRange } from './conversations.ts';

const Span = z.object({ first: z.number().int(), last: z.number().int() });
export type Span = z.infer<typeof Span>;

/** Which of the lines, rows or statements of a whole are shown; they count from 1. */
const Extract = z.object({ first: z.number().int(), total: z.number().int(), cited: Span });

export const TextExcerpt = Extract.extend({
  kind: z.literal('text'),
  format: z.enum(['markdown', 'plain']),
  text: z.string(),
  /** What is cited, counted from the beginning of `text`. */
  text_ranges: z.array(TextRange),
  /** The lines of each place of a citation that has several. */
  places: z.array(Span).optional(),
});
export type TextExcerpt = z.infer<typeof TextExcerpt>;

export const RowsExcerpt = Extract.extend({
  kind: z.literal('rows'),
  sheet_name: z.string(),
  /** The texts of the cells, from the first column on. */
  rows: z.array(z.array(z.string())),
});
export type RowsExcerpt = z.infer<typeof RowsExcerpt>;

/** What was read on a page, slide or picture, without its layout. */
export const PageExcerpt = Extract.extend({
  kind: z.literal('page'),
  statements: z.array(z.object({ text: z.string(), is_heading: z.boolean() })),
});
export type PageExcerpt = z.infer<typeof PageExcerpt>;

export const Excerpt = z.discriminatedUnion('kind', [TextExcerpt, RowsExcerpt, PageExcerpt]);
export type Excerpt = z.infer<typeof Excerpt>;

/** A cited page of a PDF as a picture. */
export const PagePicture = z.object({
  /** From 1. */
  page_number: z.number().int(),
  /** A path of the service, for those who may see the evidence. */
  image_url: z.string(),
  /** Where on it the cited passage stands. */
  regions: z.array(Region),
});
export type PagePicture = z.infer<typeof PagePicture>;

/** What a reference rests on, as it was when it was cited. */
export const Evidence = z.object({
  citation: Citation,
  filename: z.string(),
  /** Where the file lay on the machine that it came from. */
  file_path: z.string().optional(),
  /** Its place among the versions of the file that have come, from 1. */
  revision: z.number().int().optional(),
  /** Null where there is nothing to show. */
  excerpt: Excerpt.nullable(),
  /** Only where they were asked for. */
  pages: z.array(PagePicture).optional(),
});
export type Evidence = z.infer<typeof Evidence>;

export const EvidenceQuery = z.object({
  /** Which of the places of a citation, from 0. */
  place: z.coerce.number().int().min(0).default(0),
  /** So many lines, rows or statements around what is cited. */
  reach: z.coerce.number().int().min(0).max(5000).default(100),
  /** Whether to show the pages of a PDF, too, which takes longer. */
  pages: z.stringbool().default(false),
});
export type EvidenceQuery = z.infer<typeof EvidenceQuery>;
