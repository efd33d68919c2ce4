import { useSetAtom } from 'jotai';
import { type ChangeEvent, type FormEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { userApi } from '#renderer/shared/account/user-api.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';
import { APIError } from '#shared/http/api-error.ts';
import { normalizeLanguage } from '#shared/i18n/language.ts';
import { authPageAtoms } from '../auth-atoms.ts';
import { addressOf } from '../frame/address-of.ts';
import { AuthScreen } from '../frame/auth-screen.tsx';
import { usePendingAction } from '../frame/use-pending-action.ts';
import { GoogleSignIn } from '../sign-in/google-sign-in.tsx';
import { SignupAgreement } from './signup-agreement.tsx';
import { findSignupErrors } from './signup-errors.ts';
import styles from './signup-form.module.css';
import type { SignupForm as SignupValues } from './signup-schema.ts';
import { useSignupErrors } from './use-signup-errors.ts';

const emptyForm: SignupValues = { email: '', name: '', password: '', confirmPassword: '' };

export function SignupForm() {
  const { t, i18n } = useTranslation('auth');
  const setPage = useSetAtom(authPageAtoms.pageAtom);
  const setSignupData = useSetAtom(authPageAtoms.signupDataAtom);
  const [form, setForm] = useState(emptyForm);
  const { errors, check, checkAfterTyping } = useSignupErrors(form);

  const [submit, isSubmitting] = usePendingAction(async () => {
    const { email, name, password } = form;
    const language = normalizeLanguage(i18n.language);
    try {
      await userApi.sendVerificationEmail({ receiver_email: email, password, username: name, language });
    } catch (error) {
      const isTaken = error instanceof APIError && error.status === 409;
      toast.error(t(isTaken ? 'emailAlreadyExists' : 'emailSendFailed'));
      return;
    }
    setSignupData({ email, username: name });
    setPage('emailVerification');
  });

  const handleSubmit = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    const [firstWrong] = Object.keys(findSignupErrors(form, true));
    const field = firstWrong && event.currentTarget.elements.namedItem(firstWrong);
    // Before the check: leaving a field checks the form as well, but less strictly.
    if (field instanceof HTMLInputElement) field.focus();
    check(form, true);
    if (!firstWrong) void submit();
  };

  const fieldProps = (name: keyof SignupValues, label: string) => ({
    name,
    label,
    placeholder: label,
    value: form[name],
    error: errors[name],
    errorSpace: true,
    disabled: isSubmitting,
    onChange: (event: ChangeEvent<HTMLInputElement>) => {
      const value = name === 'email' ? addressOf(event) : event.target.value;
      const changed = { ...form, [name]: value };
      setForm(changed);
      checkAfterTyping(changed);
    },
    onBlur: () => check(form, false),
  });
  const newPassword = { type: 'password', revealable: true, autoComplete: 'new-password' };

  return (
    <AuthScreen title={t('signup')}>
      <GoogleSignIn divider={t('orSignup')} />
      <form noValidate className={styles.form} onSubmit={handleSubmit}>
        <TextField {...fieldProps('email', t('email'))} autoComplete="username" />
        <TextField {...fieldProps('name', t('name'))} autoComplete="name" />
        <TextField {...fieldProps('password', t('password'))} {...newPassword} />
        <TextField {...fieldProps('confirmPassword', t('passwordConfirm'))} {...newPassword} />
        <Button type="submit" variant="primary" wide loading={isSubmitting}>
          {isSubmitting ? t('processing') : t('continue')}
        </Button>
      </form>
      <SignupAgreement />
      <p className={styles.footer}>
        {t('alreadyHaveAccount')}
        <Button variant="ghost" size="small" disabled={isSubmitting} onClick={() => setPage('login')}>
          {t('login')}
        </Button>
      </p>
    </AuthScreen>
  );
}
