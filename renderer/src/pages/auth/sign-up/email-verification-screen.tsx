import { useAtomValue, useSetAtom } from 'jotai';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { userApi } from '#renderer/shared/account/user-api.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { normalizeLanguage } from '#shared/i18n/language.ts';
import { authPageAtoms } from '../auth-atoms.ts';
import { AuthScreen } from '../frame/auth-screen.tsx';
import { SentMail } from '../frame/sent-mail.tsx';
import { usePendingAction } from '../frame/use-pending-action.ts';

/** Waits until the link in the mail is opened; the main process reports that. It may be the link of an earlier mail. */
export function EmailVerificationScreen() {
  const { t, i18n } = useTranslation('auth');
  const setPage = useSetAtom(authPageAtoms.pageAtom);
  const setVerifiedEmail = useSetAtom(authPageAtoms.verifiedEmailAtom);
  const signupData = useAtomValue(authPageAtoms.signupDataAtom);
  const unverifiedEmail = useAtomValue(authPageAtoms.unverifiedEmailAtom);
  const email = signupData?.email ?? unverifiedEmail ?? '';
  const [isSent, setIsSent] = useState(signupData !== null);

  useEffect(
    () =>
      window.torvan.auth.setListener('emailVerificationSuccess', () => {
        setVerifiedEmail(email);
        setPage('login');
      }),
    [email, setPage, setVerifiedEmail],
  );

  const [resend, isSending] = usePendingAction(async () => {
    try {
      const language = normalizeLanguage(i18n.language);
      await userApi.resendVerificationEmail({ receiver_email: email, language });
      setIsSent(true);
      toast.success(t('resendEmailSuccess'));
    } catch {
      toast.error(t('emailSendFailed'));
    }
  });

  return (
    <AuthScreen title={t('emailVerification')}>
      <SentMail
        email={email}
        sent={t(isSent ? 'emailVerificationDescription1' : 'emailUnverified')}
        next={t(isSent ? 'emailVerificationDescription2' : 'emailUnverifiedDescription')}
        hasHint={isSent}
      >
        <Button wide loading={isSending} disabled={email === ''} onClick={resend}>
          {isSending ? t('processing') : t('resendEmail')}
        </Button>
        <Button wide variant="ghost" onClick={() => setPage('login')}>
          {t('tryAnotherEmail')}
        </Button>
      </SentMail>
    </AuthScreen>
  );
}
