import { z } from 'zod';

export const SurveyListing = z.object({ total_count: z.number().int() });
export type SurveyListing = z.infer<typeof SurveyListing>;

const Choice = z.object({ value: z.string() });

export const SurveyRequest = z.discriminatedUnion('survey_subject_text', [
  z.object({
    survey_subject_text: z.literal('role'),
    survey_selections: z.union([Choice, z.object({ etc: z.string() })]),
  }),
  z.object({ survey_subject_text: z.literal('jtbd'), survey_selections: Choice }),
  z.object({
    survey_subject_text: z.literal('profile'),
    survey_selections: z.object({ companyName: z.string(), companySize: z.string(), phone: z.string() }),
  }),
  z.object({
    survey_subject_text: z.literal('channel'),
    survey_selections: z.union([Choice, z.object({ other: z.string() })]),
  }),
]);
export type SurveyRequest = z.infer<typeof SurveyRequest>;
