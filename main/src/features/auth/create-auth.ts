import { session } from 'electron';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import type { Admission } from '../../core/admission.ts';
import type { LocalDatabase } from '../../core/db/local-database.ts';
import type { Feature } from '../../core/feature.ts';
import { createApiClient, createNoRetryApiClient } from '../../core/http/clients.ts';
import { AuthApi } from './auth-api.ts';
import { AuthBootstrap } from './auth-bootstrap.ts';
import { AuthCommands } from './auth-commands.ts';
import { AuthService, type AuthServiceOptions } from './auth-service.ts';
import { AuthSession, type AuthSessionOptions } from './auth-session.ts';
import { SignInCookies } from './cookies.ts';
import { createAuthHandlers, createSurveyHandlers } from './handlers.ts';
import { AuthLinkHandlers, type AuthLinkHandlersOptions } from './link-handlers.ts';
import { PendingGoogleSignIn } from './pending-google-sign-in.ts';
import { SurveyApi } from './survey-api.ts';
import { TokenCryptoKeyStore } from './vault/key-store.ts';
import { AuthTokenRepository } from './vault/token-repository.ts';
import { TokenVault } from './vault/token-vault.ts';

export interface AuthOptions
  extends Pick<AuthServiceOptions, 'clearEmbeddedBrowserStorage' | 'setReportedUser'>,
    Pick<AuthSessionOptions, 'openApplication'>,
    Pick<AuthLinkHandlersOptions, 'windowManager' | 'deepLinkService'> {
  admission: Admission;
  settings: BuildSettings;
  localDb: LocalDatabase;
}

/** Who is signed in, how they get in and out, and the way to the service that their session opens. */
export function createAuth(options: AuthOptions) {
  const { settings, localDb, windowManager } = options;
  const authApi = new AuthApi(createNoRetryApiClient(settings));
  const tokenVault = new TokenVault(new AuthTokenRepository(localDb), new TokenCryptoKeyStore());
  const sharedSession = session.fromPartition(settings.sharedSessionPartition);
  const cookies = new SignInCookies(sharedSession, settings.apiBaseUrl);
  const clearPageCache = () => sharedSession.clearCache();
  const authService = new AuthService({ ...options, tokenVault, authApi, cookies, clearPageCache });
  const pendingGoogleSignIn = new PendingGoogleSignIn(localDb);
  const apiClient = createApiClient(settings, (): Promise<void> => authSession.tryReauthWithTokenFromVault());
  const surveyApi = new SurveyApi(apiClient, settings.surveyListingPath);
  const authSession = new AuthSession({ ...options, authService, surveyApi, pendingGoogleSignIn });
  const authBootstrap = new AuthBootstrap({ authService, authSession, windowManager });
  const authCommands = new AuthCommands({
    authApi,
    authService,
    pendingGoogleSignIn,
    googleSignInEnabled: settings.googleSignInEnabled,
  });
  new AuthLinkHandlers({ ...options, authService, authSession, pendingGoogleSignIn }).listen();
  return {
    services: { authApi, authService, authSession, authBootstrap, apiClient },
    handlers: [createAuthHandlers(authCommands, authSession, authBootstrap), createSurveyHandlers(surveyApi)],
  } satisfies Feature;
}
