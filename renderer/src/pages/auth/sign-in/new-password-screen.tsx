import { useAtomValue, useSetAtom } from 'jotai';
import { type FormEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';
import { faultOfNewPassword } from '#shared/service-api/temporary-password.ts';
import { authPageAtoms, goOnAction } from '../auth-atoms.ts';
import { AuthScreen } from '../frame/auth-screen.tsx';
import { usePendingAction } from '../frame/use-pending-action.ts';
import { type ChangeFailure, changeTemporaryPassword } from './change-temporary-password.ts';
import styles from './new-password-screen.module.css';

/** Whoever signed in with a password that an administrator chose sets one of their own. */
export function NewPasswordScreen() {
  const { t } = useTranslation('auth', { keyPrefix: 'changeTemporaryPassword' });
  const setPage = useSetAtom(authPageAtoms.pageAtom);
  const goOn = useSetAtom(goOnAction);
  const length = useAtomValue(authPageAtoms.newPasswordLengthAtom);
  const [password, setPassword] = useState('');
  const [confirmation, setConfirmation] = useState('');
  /** The field that was left last: what is still being typed may yet become right. */
  const [left, setLeft] = useState<'password' | 'confirmation' | null>(null);
  const [failure, setFailure] = useState<ChangeFailure | null>(null);

  const fault = faultOfNewPassword(password, length);
  const isUnfinished = fault === 'invalidLength' && password.length < length.max && left === null;
  const isMismatch = left === 'confirmation' || !password.startsWith(confirmation);
  const isComplete = !fault && password === confirmation;

  const [submit, isSubmitting] = usePendingAction(async () => {
    const outcome = await changeTemporaryPassword(password);
    if (outcome.next === 'retry') setFailure(outcome.failure);
    else goOn(outcome);
  });
  const handleSubmit = (event: FormEvent) => {
    event.preventDefault();
    if (isComplete) void submit();
  };
  const fieldProps = {
    type: 'password',
    revealable: true,
    autoComplete: 'new-password',
    errorSpace: true,
    disabled: isSubmitting,
  };

  return (
    <AuthScreen title={t('title')}>
      <p className={styles.description}>{t('description')}</p>
      <form noValidate className={styles.form} onSubmit={handleSubmit}>
        <TextField
          {...fieldProps}
          label={t('newPassword')}
          hint={t('rule', length)}
          error={password && fault && !isUnfinished ? t(fault, length) : null}
          value={password}
          onChange={(event) => {
            setPassword(event.target.value);
            setLeft(null);
            setFailure(null);
          }}
          onBlur={() => setLeft('password')}
        />
        <TextField
          {...fieldProps}
          label={t('confirmPassword')}
          error={confirmation && password !== confirmation && isMismatch ? t('mismatch') : null}
          value={confirmation}
          onChange={(event) => {
            setConfirmation(event.target.value);
            setLeft('password');
            setFailure(null);
          }}
          onBlur={() => setLeft('confirmation')}
        />
        {failure && (
          <p role="alert" className={styles.error}>
            {t(failure, length)}
          </p>
        )}
        <Button type="submit" variant="primary" wide loading={isSubmitting} disabled={!isComplete}>
          {isSubmitting ? t('submitting') : t('submit')}
        </Button>
      </form>
      <Button
        variant="ghost"
        className={styles.back}
        disabled={isSubmitting}
        onClick={() => setPage('login')}
      >
        {t('backToLogin')}
      </Button>
    </AuthScreen>
  );
}
