import { session } from 'electron';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import { getApplicationVersion } from '../core/application-version.ts';
import { CloseGuard } from '../core/close-guard/close-guard.ts';
import { ConfigRepository } from '../core/config/config-repository.ts';
import { ConfigService } from '../core/config/config-service.ts';
import { LocalDatabase } from '../core/db/local-database.ts';
import { createApiClient, createNoRetryApiClient } from '../core/http/clients.ts';
import { I18nService } from '../core/i18n/i18n-service.ts';
import { ApplicationMenuService } from '../core/menu/application-menu.ts';
import { MenuLanguageRefresher } from '../core/menu/language-refresher.ts';
import type { RecentProjects } from '../core/menu/recent-projects.ts';
import { TaskbarMenuService } from '../core/menu/taskbar-menu.ts';
import { AppShellCommands } from '../core/shell/commands.ts';
import { FolderSelectDialog } from '../core/shell/folder-select-dialog.ts';
import { NotificationGate } from '../core/shell/notification-gate.ts';
import { AutoUpdateService } from '../core/updater/auto-update-service.ts';
import { ReleaseFeed } from '../core/updater/release-feed.ts';
import { AuthApi } from '../features/auth/auth-api.ts';
import { AuthCommands } from '../features/auth/auth-commands.ts';
import { AuthService } from '../features/auth/auth-service.ts';
import { AuthSession } from '../features/auth/auth-session.ts';
import { SignInCookies } from '../features/auth/cookies.ts';
import { AuthLinkHandlers } from '../features/auth/link-handlers.ts';
import { PendingGoogleSignIn } from '../features/auth/pending-google-sign-in.ts';
import { SurveyApi } from '../features/auth/survey-api.ts';
import { TokenCryptoKeyStore } from '../features/auth/vault/key-store.ts';
import { AuthTokenRepository } from '../features/auth/vault/token-repository.ts';
import { TokenVault } from '../features/auth/vault/token-vault.ts';
import { createApplication } from '../features/diagnostics/application.ts';
import { clearEmbeddedBrowserStorage } from '../features/embedded-browser/clear-storage.ts';
import type { EarlyServices } from './early-services.ts';
import { Shutdown } from './shutdown.ts';

export type ServiceContainer = ReturnType<typeof createServiceContainer>;

/** Nothing registers folders as projects yet, so none was used recently. */
const noProjects: RecentProjects = {
  getRecentProjects: async () => [],
  clearRecentProjects: () => {},
};

/** What every other service may build on. */
type Foundation = ReturnType<typeof createFoundation>;
type Accounts = ReturnType<typeof createAccounts>;
type Shell = ReturnType<typeof createShell>;
type Menus = ReturnType<typeof createMenus>;

/** Creates every long-lived service once, each from those before it. The first that fails ends the start. */
export function createServiceContainer(early: EarlyServices, settings: BuildSettings) {
  const foundation = createFoundation(early, settings);
  const accounts = createAccounts(foundation);
  const shell = createShell(foundation);
  const menus = createMenus(foundation, accounts, shell);
  const signIn = createSignIn(foundation, accounts, menus);
  const closeGuard = new CloseGuard({
    windowManager: early.windowManager,
    translate: foundation.i18nService.translate,
    getProjectId: () => null,
  });
  const diagnosticsApp = createApplication({
    ...accounts,
    ...signIn,
    settings,
    writerFailureReporter: {
      capture: (extra) =>
        early.errorReporter.sendMessage('diagnostic writer failure', { level: 'error', extra }),
    },
  });
  const shutdown = new Shutdown([diagnosticsApp]);
  const autoUpdateService = new AutoUpdateService({
    ...foundation,
    currentVersion: getApplicationVersion(),
    closeGuard,
    updateSource: new ReleaseFeed(settings),
    disposeServices: () => shutdown.dispose(),
  });
  return {
    ...foundation,
    ...accounts,
    ...shell,
    ...menus,
    ...signIn,
    closeGuard,
    diagnosticsApp,
    shutdown,
    autoUpdateService,
  };
}

function createFoundation(early: EarlyServices, settings: BuildSettings) {
  const localDb = new LocalDatabase();
  const configService = new ConfigService(new ConfigRepository(localDb));
  return { ...early, settings, localDb, configService, i18nService: new I18nService(configService) };
}

function createAccounts({ localDb, settings, errorReporter }: Foundation) {
  const tokenVault = new TokenVault(new AuthTokenRepository(localDb), new TokenCryptoKeyStore());
  const authApi = new AuthApi(createNoRetryApiClient(settings));
  const sharedSession = session.fromPartition(settings.sharedSessionPartition);
  const authService = new AuthService({
    tokenVault,
    authApi,
    cookies: new SignInCookies(sharedSession, settings.apiBaseUrl),
    clearEmbeddedBrowserStorage,
    setReportedUser: (user) => errorReporter.setUser(user),
  });
  return { authApi, authService, pendingGoogleSignIn: new PendingGoogleSignIn(localDb) };
}

function createShell({ windowManager, i18nService: { translate } }: Foundation) {
  const folderSelectDialog = new FolderSelectDialog(translate);
  const notificationGate = new NotificationGate();
  return {
    folderSelectDialog,
    appShellCommands: new AppShellCommands({
      translate,
      windowManager,
      folderSelectDialog,
      notificationGate,
    }),
  };
}

function createMenus(foundation: Foundation, { authService }: Accounts, { folderSelectDialog }: Shell) {
  const { windowManager, deepLinkService, i18nService } = foundation;
  const applicationMenuService = new ApplicationMenuService({
    ...foundation,
    projectService: noProjects,
    folderSelectDialog,
    isSignedIn: () => authService.userId !== undefined,
  });
  const taskbarMenuService = new TaskbarMenuService({
    projectService: noProjects,
    windowManager,
    translate: i18nService.translate,
    openOrFocusProject: (folderPath) => deepLinkService.openOrFocusProject(folderPath),
  });
  const menuLanguageRefresher = new MenuLanguageRefresher({
    applicationMenuService,
    taskbarMenuService,
    i18nService,
  });
  return { applicationMenuService, taskbarMenuService, menuLanguageRefresher };
}

function createSignIn(foundation: Foundation, accounts: Accounts, menus: Menus) {
  const { settings, deepLinkService } = foundation;
  const authSession = new AuthSession({
    ...foundation,
    ...accounts,
    applicationMenu: menus.applicationMenuService,
    taskbarMenu: menus.taskbarMenuService,
    projectService: noProjects,
  });
  const authCommands = new AuthCommands({ ...accounts, googleSignInEnabled: settings.googleSignInEnabled });
  const apiClient = createApiClient(settings, () => authSession.tryReauthWithTokenFromVault());
  const surveyApi = new SurveyApi(apiClient, settings.surveyListingPath);
  new AuthLinkHandlers({ ...foundation, ...accounts, authSession, surveyApi }).listen(deepLinkService);
  return { authSession, authCommands, apiClient, surveyApi };
}
