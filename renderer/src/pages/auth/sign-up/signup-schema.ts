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
    // Passwords stay as typed: blanks count neither for their length nor as a password, but they are part of it.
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

/** Two passwords that differ are reported on the form as a whole, beside what is wrong with single fields. */
export function validateSignupForm(form: SignupForm) {
  return signupSchema.safeParse(form);
}
