import type { User } from '#shared/service-api/accounts.ts';
import { defineIpcContract, ipcEvent, ipcMethod } from '../contract.ts';

export interface Credentials {
  email: string;
  password: string;
}

/** How it goes on for somebody on the way into the application. */
export type NextStep =
  | { next: 'application' }
  | { next: 'login' }
  | { next: 'emailVerification'; email: string }
  | { next: 'survey' };

export const auth = defineIpcContract('auth', {
  /** The signed-in user, or null when the service refused the credentials. */
  login: ipcMethod<(credentials: Credentials) => User | null>(),
  /** Opens the application unless something is left to do. The service may have kept no answer to the survey. */
  onLoginSuccess: ipcMethod<(options?: { isSurveyDone?: boolean }) => NextStep>(),
  /** Signs in whoever was when the application ended; fails while the service can't be asked. */
  resumeSignIn: ipcMethod<() => NextStep>(),
  clearTokenAndRestart: ipcMethod<() => void>(),
  tryReauth: ipcMethod<() => void>(),
  startGoogleOAuth: ipcMethod<(language?: string) => void>(),
  getUser: ipcMethod<() => User>(),

  googleOAuthError: ipcEvent<[code: string]>(),
  emailVerificationSuccess: ipcEvent<[]>(),
  surveyRequired: ipcEvent<[]>(),
});

export const survey = defineIpcContract('survey', {
  getSurveys: ipcMethod<() => { total_count: number }>(),
});
