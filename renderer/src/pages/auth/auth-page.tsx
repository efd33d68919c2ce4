import { useAtomValue, useSetAtom } from 'jotai';
import { type ComponentType, useEffect, useEffectEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { toast } from 'sonner';
import { QueryProvider } from '#renderer/shared/account/query-client.tsx';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { useDocumentTitle } from '#renderer/shared/use-document-title.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { type AuthScreenName, authPageAtoms } from './auth-atoms.ts';
import { ConnectionScreen } from './connection-screen.tsx';
import { ResetPasswordScreen } from './reset-password-screen.tsx';
import { LoginForm } from './sign-in/login-form.tsx';
import { NewPasswordScreen } from './sign-in/new-password-screen.tsx';
import { EmailVerificationScreen } from './sign-up/email-verification-screen.tsx';
import { SignupForm } from './sign-up/signup-form.tsx';
import { VerificationLinkDialog } from './sign-up/verification-link-dialog.tsx';
import { OnboardingSurvey } from './survey/onboarding-survey.tsx';
import { useResumedSignIn } from './use-resumed-sign-in.ts';
import { WelcomeScreen } from './welcome-screen.tsx';

const log = areaLog('AuthPage');

const screens: Record<AuthScreenName, ComponentType> = {
  welcome: WelcomeScreen,
  login: LoginForm,
  newPassword: NewPasswordScreen,
  signup: SignupForm,
  emailVerification: EmailVerificationScreen,
  survey: OnboardingSurvey,
  resetPassword: ResetPasswordScreen,
};

/** The window for signing in and signing up. The main process closes it once somebody is signed in. */
export function AuthPage() {
  const { t } = useTranslation();
  const [hasOpenedLink, setHasOpenedLink] = useState(false);
  useDocumentTitle(t('documentTitle.login'));
  useNewsFromBrowser(() => setHasOpenedLink(true));

  return (
    <QueryProvider>
      <CurrentScreen />
      <VerificationLinkDialog open={hasOpenedLink} onClose={() => setHasOpenedLink(false)} />
    </QueryProvider>
  );
}

function CurrentScreen() {
  const Screen = screens[useAtomValue(authPageAtoms.pageAtom)] ?? WelcomeScreen;
  const query = useResumedSignIn();
  const isOpening = query.data?.next === 'application';
  return query.data && !isOpening ? <Screen /> : <ConnectionScreen query={query} />;
}

/** Follows links that were opened in the browser, whichever screen is shown. */
function useNewsFromBrowser(onLinkOpened: () => void): void {
  const { t } = useTranslation('errors');
  const setPage = useSetAtom(authPageAtoms.pageAtom);
  const handleLinkOpened = useEffectEvent(onLinkOpened);
  const handleGoogleError = useEffectEvent((code: string) => {
    log.error('Google OAuth 에러:', code);
    toast.error(t('googleOAuthFailed'));
  });
  useEffect(() => {
    const { auth } = window.torvan;
    const removers = [
      auth.setListener('emailVerificationSuccess', () => handleLinkOpened()),
      auth.setListener('googleOAuthError', (code) => handleGoogleError(code)),
      auth.setListener('surveyRequired', () => setPage('survey')),
    ];
    return joinStops(removers);
  }, [setPage]);
}
