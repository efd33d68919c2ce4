import { useSetAtom } from 'jotai';
import { type FormEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { z } from 'zod';
import { isGoogleOnlyAccountError, userApi } from '#renderer/shared/account/user-api.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';
import { APIError } from '#shared/http/api-error.ts';
import { normalizeLanguage } from '#shared/i18n/language.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { authPageAtoms } from './auth-atoms.ts';
import { AuthScreen } from './frame/auth-screen.tsx';
import { SentMail } from './frame/sent-mail.tsx';
import { usePendingAction } from './frame/use-pending-action.ts';
import styles from './reset-password-screen.module.css';

const log = areaLog('ResetPasswordScreen');

export function ResetPasswordScreen() {
  const { t, i18n } = useTranslation(['auth', 'settings']);
  const setPage = useSetAtom(authPageAtoms.pageAtom);
  const [email, setEmail] = useState('');
  const [isSent, setIsSent] = useState(false);
  const goBack = () => setPage('login');

  const [send, isSending] = usePendingAction(async () => {
    if (!z.email().safeParse(email).success) {
      toast.error(t('invalidEmailFormat'));
      return;
    }
    try {
      const language = normalizeLanguage(i18n.language);
      await userApi.requestResetPassword({ email, language, redirect_url: 'reset-password' });
      if (isSent) toast.success(t('settings:resetPasswordSuccess'));
      setIsSent(true);
    } catch (error) {
      toast.error(t(textOfFailure(error)));
    }
  });
  const handleSubmit = (event: FormEvent) => {
    event.preventDefault();
    void send();
  };

  return (
    <AuthScreen key={String(isSent)} title={t('resetPassword')}>
      {isSent ? (
        <SentMail
          email={email}
          sent={t('resetPasswordSentDescription1')}
          next={t('resetPasswordSentDescription2')}
        >
          <Button wide loading={isSending} onClick={send}>
            {t('resendEmail')}
          </Button>
          <Button wide variant="ghost" onClick={goBack}>
            {t('backToLogin')}
          </Button>
        </SentMail>
      ) : (
        <form noValidate className={styles.form} onSubmit={handleSubmit}>
          <p className={styles.description}>{t('resetPasswordDescription')}</p>
          <TextField
            type="email"
            label={t('email')}
            placeholder={t('email')}
            autoComplete="email"
            value={email}
            disabled={isSending}
            onChange={(event) => setEmail(event.target.value)}
          />
          <Button type="submit" variant="primary" wide loading={isSending}>
            {t('send')}
          </Button>
          <Button wide variant="ghost" onClick={goBack}>
            {t('backToLogin')}
          </Button>
        </form>
      )}
      {isSending && <div className={styles.veil} />}
    </AuthScreen>
  );
}

function textOfFailure(error: unknown) {
  if (error instanceof APIError && error.status === 422) return 'invalidEmailFormat';
  if (isGoogleOnlyAccountError(error)) return 'resetPasswordGoogleOnly';
  log.error('password reset request failed', error);
  return 'resetPasswordFailed';
}
