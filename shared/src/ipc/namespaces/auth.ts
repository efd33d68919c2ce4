import type { User } from '#shared/service-api/accounts.ts';
import { defineIpcContract, ipcEvent, ipcMethod } from '../contract.ts';

export interface Credentials {
  email: string;
  password: string;
}

export const auth = defineIpcContract('auth', {
  /** The signed-in user, or null when the service refused the credentials. */
  login: ipcMethod<(credentials: Credentials) => User | null>(),
  onLoginSuccess: ipcMethod<() => void>(),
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
