import i18next from 'i18next';
import { z } from 'zod';

const MIN_PASSWORD_LENGTH = 8;

/** The messages are functions, so that they follow the page's language. */
const signupSchema = z
  .object({
    email: z
      .email({ error: () => i18next.t('validation:email.email') })
      .trim()
      .min(1, { error: () => i18next.t('validation:email.nonEmpty') }),
    name: z
      .string()
      .trim()
      .min(1, { error: () => i18next.t('validation:name.nonEmpty') }),
    // Spaces stay in the password, but don't count towards its length.
    password: z.string().refine((password) => password.trim().length >= MIN_PASSWORD_LENGTH, {
      error: () => i18next.t('validation:password.min', { min: MIN_PASSWORD_LENGTH }),
    }),
    confirmPassword: z.string().refine((password) => password.trim() !== '', {
      error: () => i18next.t('validation:confirmPassword.nonEmpty'),
    }),
  })
  .refine(({ password, confirmPassword }) => password === confirmPassword, {
    error: () => i18next.t('validation:confirmPassword.passwordNotMatch'),
  });

export type SignupForm = z.input<typeof signupSchema>;

/** Reports different passwords as an error of the whole form, beside the errors of single fields. */
export function validateSignupForm(form: SignupForm) {
  return signupSchema.safeParse(form);
}
