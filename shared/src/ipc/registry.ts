import { defineIpcContract, type IpcContract, ipcEvent, ipcMethod } from './contract.ts';
import type { IpcEventMap, IpcMethodMap } from './types.ts';

/**
 * Every message between pages and the main process, compiled into both sides.
 * Neither side discovers names at run time: a name exists only when it stands here.
 */
export const ipcContractRegistry = {
  app: contract(
    'app',
    [
      'openExternal',
      'openThirdPartyNotices',
      'downloadUrl',
      'copyImageFromUrl',
      'openInFinder',
      'openFolderPath',
      'openFolderSelectDialog',
      'openNewFolderParentSelectDialog',
      'showNotification',
      'showConversationNotification',
      'openTeamAdminWindow',
      'setShortcutOverride',
      'setCloseActivePanelShortcutEnabled',
    ],
    [
      'toggleChatMode',
      'shortcutOverrideCommand',
      'closeActivePanelShortcut',
      'conversationNotificationClick',
    ],
  ),
  auth: contract(
    'auth',
    ['login', 'onLoginSuccess', 'clearTokenAndRestart', 'tryReauth', 'startGoogleOAuth', 'getUser'],
    ['googleOAuthError', 'emailVerificationSuccess', 'surveyRequired'],
  ),
  code: contract(
    'code',
    [
      'openWindow',
      'pickFolder',
      'models',
      'start',
      'sendPrompt',
      'sessions',
      'history',
      'pendingApprovals',
      'respondApproval',
      'setAutoApprove',
      'interrupt',
      'changedFiles',
      'stop',
      'previewStatic',
      'setFolderAccess',
      'gitStatus',
      'gitDiff',
      'gitInit',
      'gitCommit',
      'gitCreateBranch',
      'gitPush',
      'terminalOpen',
      'terminalWrite',
      'terminalResize',
      'terminalClose',
    ],
    ['event', 'terminalData', 'terminalExit'],
  ),
  computerUse: contract(
    'computerUse',
    [
      'permissionStatus',
      'openPermissionSettings',
      'listInstalledApps',
      'appIcons',
      'capability',
      'runTool',
      'cancel',
      'endTurn',
      'releaseConversation',
      'approvals',
      'decide',
      'resume',
      'stop',
      'state',
    ],
    ['stateChanged', 'approvalsChanged'],
  ),
  config: contract('config', ['get', 'set'], ['changed']),
  docSync: contract(
    'docSync',
    [
      'refresh',
      'forceRefresh',
      'forceRefreshFile',
      'readTextFile',
      'fetchLatestDocuments',
      'validateGlobPattern',
      'requestDocumentRefresh',
      'updateScopeGroupState',
      'getBusyState',
      'findProjectPaths',
      'listProjectFolder',
    ],
    ['updateFileTree', 'hashUpdate', 'jobFailures', 'jobProgress', 'documentUpdate'],
  ),
  embeddedBrowser: contract('embeddedBrowser', ['execute'], []),
  ogMetadata: contract('ogMetadata', ['fetchOgMetadata'], []),
  project: contract(
    'project',
    [
      'getProjectId',
      'getRecentProjects',
      'openWorkspaceWindow',
      'getDefaultNewFolderParentPath',
      'createNewFolderProject',
      'validateDroppedFolderPath',
      'registerProject',
      'listIntegratedProjects',
      'countSupportedDocuments',
      'createIntegratedProject',
    ],
    ['openProject'],
  ),
  scopeGroup: contract(
    'scopeGroup',
    [
      'listGroups',
      'createGroup',
      'updateGroup',
      'deleteGroup',
      'getActiveGroupId',
      'setActiveGroupId',
      'loadScopeSelectionFileEntries',
    ],
    [],
  ),
  similaritySearch: contract('similaritySearch', ['searchPage', 'searchFileNames'], []),
  updater: contract(
    'updater',
    ['checkForUpdates', 'skipUpdate', 'downloadAndInstall', 'checkAndShowUpdateIfNeeded'],
    ['updateState'],
  ),
  survey: contract('survey', ['getSurveys'], []),
  window: contract(
    'window',
    ['forceClose', 'forceQuitAll', 'cancelClose', 'completeClosePreparation'],
    ['requestClosePreparation', 'requestCloseConfirmation'],
  ),
} satisfies Record<string, IpcContract>;

export type IpcNamespace = keyof typeof ipcContractRegistry;

type MethodsOf<Name> = Name extends keyof IpcMethodMap ? keyof IpcMethodMap[Name] : string;
type EventsOf<Name> = Name extends keyof IpcEventMap ? keyof IpcEventMap[Name] : string;

function contract<Name extends string>(
  name: Name,
  methods: readonly (MethodsOf<Name> & string)[],
  events: readonly (EventsOf<Name> & string)[],
): IpcContract {
  return defineIpcContract(name, [...methods.map(ipcMethod), ...events.map(ipcEvent)]);
}
