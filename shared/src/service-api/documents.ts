import { z } from 'zod';

export const DocumentStatus = z.enum(['PENDING', 'PROCESSING', 'FAILED', 'COMPLETED']);
export type DocumentStatus = z.infer<typeof DocumentStatus>;

export const ContentHash = z.string().regex(/^[0-9a-f]{32}$/, 'not an MD5 digest in hexadecimal');

/** A key of the file-status texts, with what the text has places for. */
export const DocumentRemark = z.object({
  error_key: z.string(),
  error_params: z.record(z.string(), z.union([z.string(), z.number()])).optional(),
});
export type DocumentRemark = z.infer<typeof DocumentRemark>;

export const ServerDocument = z.object({
  document_id: z.number().int(),
  md5_hash: ContentHash,
  status: DocumentStatus,
  /** Why it could not be read, or what of it questions don't cover. Not every service tells. */
  remark: DocumentRemark.optional(),
});
export type ServerDocument = z.infer<typeof ServerDocument>;

export const DocumentListing = z.array(ServerDocument);

export const UploadTicketRequest = z.object({
  filename: z.string(),
  content_type: z.string().regex(/^[\w.+-]+\/[\w.+-]+$/, 'not a media type'),
  md5_hash: ContentHash,
  last_modified_at: z.string(),
  project_id: z.number().int(),
  file_path: z.string(),
});
export type UploadTicketRequest = z.infer<typeof UploadTicketRequest>;

export const UploadTicketsRequest = z.object({ documents: z.array(UploadTicketRequest).max(50) });
export type UploadTicketsRequest = z.infer<typeof UploadTicketsRequest>;

export const UploadTicketResult = z.object({
  success: z.boolean(),
  md5_hash: ContentHash,
  presigned_url: z.string().nullable(),
  upload_fields: z.record(z.string(), z.string()).nullable(),
  status: DocumentStatus.nullable(),
  error_code: z.string().optional(),
});
export type UploadTicketResult = z.infer<typeof UploadTicketResult>;

export const UploadTicketsAnswer = z.object({ results: z.array(UploadTicketResult) });
export type UploadTicketsAnswer = z.infer<typeof UploadTicketsAnswer>;

/** The documents that questions may use, which are all that they may use, or some that they may use no more. */
export const ActiveHashesRequest = z.union([
  z.object({ md5_hashes: z.array(ContentHash) }),
  z.object({ gone_md5_hashes: z.array(ContentHash) }),
]);
export type ActiveHashesRequest = z.infer<typeof ActiveHashesRequest>;

export const DocumentSearchRequest = z.object({
  /** What the documents are about, in its user's own words. */
  about: z.string().max(1000),
});
export type DocumentSearchRequest = z.infer<typeof DocumentSearchRequest>;

/** Not every service offers this search. */
export const DocumentSearchAnswer = z.object({
  /** The best first. They may also be documents that questions don't use at present. */
  md5_hashes: z.array(ContentHash),
  /** For each word that says something, the forms by which names of files and folders may hold it. */
  words: z.array(z.array(z.string())),
  /** So many more are still being read. */
  unread: z.number().int(),
});
export type DocumentSearchAnswer = z.infer<typeof DocumentSearchAnswer>;

export const RenderAnswer = z.object({ render_url: z.string(), prefer_parsed_text: z.boolean() });
export type RenderAnswer = z.infer<typeof RenderAnswer>;
