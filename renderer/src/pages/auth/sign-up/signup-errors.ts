import { type SignupForm, validateSignupForm } from './signup-schema.ts';

export type SignupErrors = Partial<Record<keyof SignupForm, string>>;

/**
 * One message a field, in the current language. While its user is still typing, a field that holds
 * nothing has no error yet, and two passwords are compared only once both are there.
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
