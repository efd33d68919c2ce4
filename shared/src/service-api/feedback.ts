import { z } from 'zod';

export const feedbackReasons = [
  'unexpected_behavior',
  'wrong_answer',
  'wrong_source',
  'missing_action',
  'unsafe',
  'other',
] as const;

/** What was wrong with an answer. */
export const FeedbackReport = z.object({
  reason: z.enum(feedbackReasons),
  comment: z.string().trim().max(2000),
});
export type FeedbackReport = z.infer<typeof FeedbackReport>;

export const FeedbackRequest = z.object({
  /** Null takes it back. */
  rating: z.enum(['up', 'down']).nullable(),
  /** One that was made before stays without it. */
  report: FeedbackReport.optional(),
});
export type FeedbackRequest = z.infer<typeof FeedbackRequest>;

export const AnswerFeedback = FeedbackRequest.extend({
  /** The place of the answer among the messages of the conversation, from 0. */
  message: z.number().int(),
});
export type AnswerFeedback = z.infer<typeof AnswerFeedback>;

export const FeedbackListing = z.object({ feedback: z.array(AnswerFeedback) });
export type FeedbackListing = z.infer<typeof FeedbackListing>;
