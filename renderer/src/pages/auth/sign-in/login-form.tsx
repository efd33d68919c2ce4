import { useAtomValue, useSetAtom } from 'jotai';
import { KeyRound, UserPlus } from 'lucide-react';
import { type ChangeEvent, type FormEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';
import { authPageAtoms, goOnAction } from '../auth-atoms.ts';
import { addressOf } from '../frame/address-of.ts';
import { AuthScreen } from '../frame/auth-screen.tsx';
import { usePendingAction } from '../frame/use-pending-action.ts';
import { GoogleSignIn } from './google-sign-in.tsx';
import styles from './login-form.module.css';
import { type SignInFailure, signIn } from './sign-in.ts';

export function LoginForm() {
  const { t } = useTranslation('auth');
  const setPage = useSetAtom(authPageAtoms.pageAtom);
  const goOn = useSetAtom(goOnAction);
  const verifiedEmail = useAtomValue(authPageAtoms.verifiedEmailAtom);
  const [credentials, setCredentials] = useState({ email: verifiedEmail, password: '' });
  const [failure, setFailure] = useState<SignInFailure | null>(null);
  const isComplete = Object.values(credentials).every((value) => value.trim() !== '');

  const [submit, isSubmitting] = usePendingAction(async () => {
    setFailure(null);
    const outcome = await signIn(credentials);
    if (outcome.next === 'retry') setFailure(outcome.failure);
    else goOn(outcome);
  });

  const handleSubmit = (event: FormEvent) => {
    event.preventDefault();
    if (isComplete) void submit();
  };
  const fieldProps = (name: keyof typeof credentials) => ({
    label: t(name),
    placeholder: t(name),
    value: credentials[name],
    required: true,
    disabled: isSubmitting,
    'aria-invalid': failure !== null,
    onChange: (event: ChangeEvent<HTMLInputElement>) => {
      const value = name === 'email' ? addressOf(event) : event.target.value;
      setCredentials({ ...credentials, [name]: value });
      setFailure(null);
    },
  });

  return (
    <AuthScreen title={t('login')}>
      <GoogleSignIn divider={t('orLogin')} />
      <form noValidate className={styles.form} onSubmit={handleSubmit}>
        <TextField {...fieldProps('email')} autoComplete="username" />
        <TextField
          {...fieldProps('password')}
          type="password"
          revealable
          autoComplete="current-password"
          autoFocus={verifiedEmail !== ''}
        />
        <div className={styles.error}>
          {failure && <p role="alert">{'key' in failure ? t(failure.key) : failure.message}</p>}
        </div>
        <Button type="submit" variant="primary" wide loading={isSubmitting} disabled={!isComplete}>
          {isSubmitting ? t('loginInProgress') : t('login')}
        </Button>
      </form>
      <div className={styles.links}>
        <Button variant="ghost" size="small" disabled={isSubmitting} onClick={() => setPage('signup')}>
          <UserPlus size={16} />
          {t('signup')}
        </Button>
        <Button variant="ghost" size="small" disabled={isSubmitting} onClick={() => setPage('resetPassword')}>
          <KeyRound size={16} />
          {t('resetPassword')}
        </Button>
      </div>
    </AuthScreen>
  );
}
