import type { User } from '#shared/service-api/accounts.ts';

export interface Credentials {
  email: string;
  password: string;
}

export interface AuthMethods {
  /** The signed-in user, or null when the service refused the credentials. */
  login(credentials: Credentials): User | null;
  onLoginSuccess(): void;
  clearTokenAndRestart(): void;
  tryReauth(): void;
  startGoogleOAuth(language?: string): void;
  getUser(): User;
}

export interface AuthEvents {
  googleOAuthError: [code: string];
  emailVerificationSuccess: [];
  surveyRequired: [];
}

export interface SurveyMethods {
  getSurveys(): { total_count: number };
}
