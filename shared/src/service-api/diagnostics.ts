import { z } from 'zod';
import { diagnosticUploadKinds } from '../diagnostics/event.ts';

/** Whether the service requests the recent log events of the user. */
export const CollectionRequestAnswer = z.object({ shouldCollect: z.boolean() });
export type CollectionRequestAnswer = z.infer<typeof CollectionRequestAnswer>;

export const PresignRequest = z.object({
  uploadKind: z.enum(diagnosticUploadKinds),
  localDate: z.string(),
  /** HH-MM-SS; null for a whole day. */
  localTime: z.string().nullable(),
  files: z.array(z.object({ name: z.string(), bytes: z.number().int().nonnegative() })),
});
export type PresignRequest = z.infer<typeof PresignRequest>;

export const UploadTarget = z.object({ fileName: z.string(), objectKey: z.string(), uploadUrl: z.string() });
export type UploadTarget = z.infer<typeof UploadTarget>;

export const PresignAnswer = z.object({
  uploadPrefix: z.string().optional(),
  targets: z.array(UploadTarget),
});
export type PresignAnswer = z.infer<typeof PresignAnswer>;

export const CompleteUploadRequest = z.object({
  uploadKind: z.enum(diagnosticUploadKinds),
  uploadPrefix: z.string(),
});
export type CompleteUploadRequest = z.infer<typeof CompleteUploadRequest>;

export const CompleteUploadAnswer = z.object({ ok: z.boolean(), error: z.string().optional() });
export type CompleteUploadAnswer = z.infer<typeof CompleteUploadAnswer>;
