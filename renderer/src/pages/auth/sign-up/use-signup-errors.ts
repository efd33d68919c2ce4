import { useEffect, useRef, useState } from 'react';
import { findSignupErrors, type SignupErrors } from './signup-errors.ts';
import type { SignupForm } from './signup-schema.ts';

const TYPING_PAUSE_MS = 500;

/**
 * The errors of the last check that still apply. Each check cancels one that was scheduled.
 */
export function useSignupErrors(form: SignupForm) {
  const [checked, setChecked] = useState({ form, isSubmitted: false });
  const timerRef = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timerRef.current), []);

  const check = (next: SignupForm, isSubmitted: boolean) => {
    clearTimeout(timerRef.current);
    setChecked({ form: next, isSubmitted });
  };
  const checkAfterTyping = (next: SignupForm) => {
    clearTimeout(timerRef.current);
    timerRef.current = setTimeout(check, TYPING_PAUSE_MS, next, false);
  };
  const errors: SignupErrors = findSignupErrors(checked.form, checked.isSubmitted);
  const remaining = findSignupErrors(form, checked.isSubmitted);
  const mended = (Object.keys(errors) as (keyof SignupForm)[]).filter((field) => !remaining[field]);
  for (const field of mended) delete errors[field];
  return { errors, check, checkAfterTyping };
}
