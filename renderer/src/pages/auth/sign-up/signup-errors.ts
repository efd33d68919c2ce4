import { type SignupForm, validateSignupForm } from './signup-schema.ts';

export type SignupErrors = Partial<Record<keyof SignupForm, string>>;

/**
 * One message for each field, in the current language. While the user is typing, an empty field
 * has no error yet, and the passwords are compared only when both are filled in.
 */
export function findSignupErrors(form: SignupForm, isSubmitted: boolean): SignupErrors {
  const errors: SignupErrors = {};
  for (const { path, message } of validateSignupForm(form).error?.issues ?? []) {
    const field = (path[0] as keyof SignupForm | undefined) ?? 'confirmPassword';
    errors[field] ??= message;
  }
  if (isSubmitted) return errors;

  for (const field of Object.keys(errors) as (keyof SignupForm)[]) {
    if (form[field] === '') delete errors[field];
  }
  if (form.password === '') delete errors.confirmPassword;
  return errors;
}
