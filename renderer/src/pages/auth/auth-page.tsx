import { useAtomValue } from 'jotai';
import { type ComponentType, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useDocumentTitle } from '#renderer/shared/use-document-title.ts';
import { type AuthScreenName, authPageAtoms } from './auth-atoms.ts';
import { ResetPasswordScreen } from './reset-password-screen.tsx';
import { LoginForm } from './sign-in/login-form.tsx';
import { EmailVerificationScreen } from './sign-up/email-verification-screen.tsx';
import { SignupForm } from './sign-up/signup-form.tsx';
import { VerificationSuccessDialog } from './sign-up/verification-success-dialog.tsx';
import { OnboardingSurvey } from './survey/onboarding-survey.tsx';
import { WelcomeScreen } from './welcome-screen.tsx';

const screens: Record<AuthScreenName, ComponentType> = {
  welcome: WelcomeScreen,
  login: LoginForm,
  signup: SignupForm,
  emailVerification: EmailVerificationScreen,
  survey: OnboardingSurvey,
  resetPassword: ResetPasswordScreen,
};

/** Everything between the start and a signed-in user. The application closes the window in the end. */
export function AuthPage() {
  const { t } = useTranslation();
  const [isVerified, setIsVerified] = useState(false);
  const Screen = screens[useAtomValue(authPageAtoms.pageAtom)] ?? WelcomeScreen;
  useDocumentTitle(t('documentTitle.login'));
  useEffect(() => window.torvan.auth.setListener('emailVerificationSuccess', () => setIsVerified(true)), []);

  return (
    <>
      <Screen />
      <VerificationSuccessDialog open={isVerified} onClose={() => setIsVerified(false)} />
    </>
  );
}
