import { z } from 'zod';
import { channels, companySizes, jobs, roles } from './options.ts';
import { isValidPhoneNumber } from './phone.ts';

export type SurveyStep = 'role' | 'jtbd' | 'profile' | 'channel';

const isFilled = (text: string) => text.trim() !== '';

const roleStepSchema = z
  .object({ role: z.enum(roles), roleEtc: z.string() })
  .refine(({ role, roleEtc }) => role !== 'etc' || isFilled(roleEtc));

const jtbdStepSchema = z.object({ jtbd: z.enum(jobs) });

const profileStepSchema = z.object({
  companyName: z.string().min(1),
  companySize: z.enum(companySizes),
  phone: z.string().refine(isValidPhoneNumber),
});

const channelStepSchema = z
  .object({ channel: z.enum(channels), channelOther: z.string() })
  .refine(({ channel, channelOther }) => channel !== 'other' || isFilled(channelOther));

/** What each step requires. */
export const stepSchemas: Record<SurveyStep, z.ZodType> = {
  role: roleStepSchema,
  jtbd: jtbdStepSchema,
  profile: profileStepSchema,
  channel: channelStepSchema,
};
