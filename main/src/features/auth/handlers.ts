import { normalizeLanguage } from '#shared/i18n/language.ts';
import { bindIpcHandlers, type IpcHandlerSet } from '#shared/ipc/contract.ts';
import { ipcContractRegistry } from '#shared/ipc/registry.ts';
import type { MainIpcHandlers } from '../../core/ipc/handler-registry.ts';
import type { AuthCommands } from './auth-commands.ts';
import type { AuthSession } from './auth-session.ts';
import type { SurveyApi } from './survey-api.ts';

export function createAuthHandlers(authCommands: AuthCommands, authSession: AuthSession): IpcHandlerSet {
  const handlers: MainIpcHandlers<'auth'> = {
    login: (credentials) => authCommands.loginWithCredentials(credentials),
    onLoginSuccess: () => authSession.completeSignIn(),
    clearTokenAndRestart: () => authSession.clearTokenAndRestart(),
    tryReauth: () => authSession.tryReauthWithTokenFromVault(),
    // Where a page leaves the language out, the message event stands in its place.
    startGoogleOAuth: (language) => authCommands.startGoogleOAuth(normalizeLanguage(language)),
    getUser: () => authCommands.getUser(),
  };
  return bindIpcHandlers(ipcContractRegistry.auth, handlers);
}

export function createSurveyHandlers(surveyApi: SurveyApi): IpcHandlerSet {
  const handlers: MainIpcHandlers<'survey'> = { getSurveys: () => surveyApi.getSurveys() };
  return bindIpcHandlers(ipcContractRegistry.survey, handlers);
}
