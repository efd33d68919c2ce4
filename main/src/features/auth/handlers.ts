import { normalizeLanguage } from '#shared/i18n/language.ts';
import { auth, survey } from '#shared/ipc/namespaces/auth.ts';
import { bindIpcHandlers, type IpcHandlerSet } from '../../core/ipc/bind-handlers.ts';
import type { AuthBootstrap } from './auth-bootstrap.ts';
import type { AuthCommands } from './auth-commands.ts';
import type { AuthService } from './auth-service.ts';
import type { AuthSession } from './auth-session.ts';
import type { SurveyApi } from './survey-api.ts';

interface AuthHandlersOptions {
  authCommands: AuthCommands;
  authService: AuthService;
  authSession: AuthSession;
  authBootstrap: AuthBootstrap;
}

export function createAuthHandlers({
  authCommands,
  authService,
  authSession,
  authBootstrap,
}: AuthHandlersOptions): IpcHandlerSet {
  return bindIpcHandlers(auth, {
    login: (_event, credentials) => authCommands.loginWithCredentials(credentials),
    onLoginSuccess: (_event, options) => authSession.completeSignIn(options),
    resumeSignIn: () => authBootstrap.resumeSignIn(),
    clearTokenAndRestart: () => authSession.clearTokenAndRestart(),
    tryReauth: () => authService.tryReauthWithTokenFromVault(),
    startGoogleOAuth: (_event, language) => authCommands.startGoogleOAuth(normalizeLanguage(language)),
    getUser: () => authCommands.getUser(),
  });
}

export function createSurveyHandlers(surveyApi: SurveyApi): IpcHandlerSet {
  return bindIpcHandlers(survey, { getSurveys: () => surveyApi.getSurveys() });
}
