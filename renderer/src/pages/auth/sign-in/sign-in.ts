import type { Credentials } from '#shared/ipc/namespaces/auth.ts';

/** Why a sign-in failed: one of the page's texts, or what the application says. */
export type SignInFailure =
  { key: 'wrongCredentials' | 'loginUnavailable' | 'loginFailed' } | { message: string };

type SignInOutcome =
  | { next: 'application' }
  | { next: 'survey' }
  | { next: 'emailVerification'; email: string }
  | { next: 'retry'; failure: SignInFailure };

/** Signs in with the credentials as they were typed, and says how it goes on. */
export async function signIn(credentials: Credentials): Promise<SignInOutcome> {
  const { auth } = window.torvan;

  const login = await auth.login(credentials);
  if (!login.ok) {
    console.error('[LoginForm] login failed', login.error);
    return retry({ key: 'loginUnavailable' });
  }
  if (!login.data) return retry({ key: 'wrongCredentials' });

  const user = await auth.getUser();
  if (!user.ok) return retry(user.error ? { message: user.error } : { key: 'loginFailed' });
  if (!user.data) return retry({ key: 'wrongCredentials' });

  if (user.data.is_email_verified === false) {
    console.log('[LoginForm] email not verified', user.data);
    return { next: 'emailVerification', email: user.data.email };
  }
  if (await isSurveyDue()) {
    console.log('[LoginForm] survey not completed, redirecting to onboarding');
    return { next: 'survey' };
  }

  const opened = await auth.onLoginSuccess();
  return opened.ok ? { next: 'application' } : retry({ key: 'loginFailed' });
}

/** Nobody is kept out because the survey cannot be looked up. */
async function isSurveyDue(): Promise<boolean> {
  try {
    const surveys = await window.torvan.survey.getSurveys();
    return surveys.ok && surveys.data.total_count < 1;
  } catch (error) {
    console.warn('[LoginForm] survey check failed, skipping', error);
    return false;
  }
}

function retry(failure: SignInFailure): SignInOutcome {
  return { next: 'retry', failure };
}
