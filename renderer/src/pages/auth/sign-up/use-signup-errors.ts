import { useEffect, useRef, useState } from 'react';
import { findSignupErrors, type SignupErrors } from './signup-errors.ts';
import type { SignupForm } from './signup-schema.ts';

const TYPING_PAUSE_MS = 500;

/** What was wrong with the form when it was last checked. A check replaces one that was still to come. */
export function useSignupErrors(initialForm: SignupForm) {
  const [checked, setChecked] = useState({ form: initialForm, isSubmitted: false });
  const timerRef = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timerRef.current), []);

  const check = (form: SignupForm, isSubmitted: boolean) => {
    clearTimeout(timerRef.current);
    setChecked({ form, isSubmitted });
  };
  const checkAfterTyping = (form: SignupForm) => {
    clearTimeout(timerRef.current);
    timerRef.current = setTimeout(check, TYPING_PAUSE_MS, form, false);
  };
  const errors: SignupErrors = findSignupErrors(checked.form, checked.isSubmitted);
  return { errors, check, checkAfterTyping };
}
