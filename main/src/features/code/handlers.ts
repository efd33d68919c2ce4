import { AppError } from '#shared/errors/app-error.ts';
import { code } from '#shared/ipc/namespaces/code.ts';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import { bindIpcHandlers, type IpcHandlerSet } from '../../core/ipc/bind-handlers.ts';
import type { WindowManager } from '../../core/windows/window-manager.ts';
import type { CodeSessionManager } from './agent/sessions/session-manager.ts';
import type { ChosenFolders } from './chosen-folders.ts';
import type { FolderConsent } from './folder-consent.ts';
import { readFolderFile } from './folder-file.ts';
import type { FolderPicker } from './folder-picker.ts';
import type { createGit } from './git/git.ts';
import type { Owners } from './owners.ts';
import type { PreviewServers } from './preview/preview-servers.ts';
import type { PreviewSites } from './preview/preview-sites.ts';
import type { createFolderAccessStore } from './sandbox/folder-access-store.ts';
import type { TerminalManager } from './terminals/terminal-manager.ts';

const MAX_RECENT_FOLDERS = 10;

export interface CodeHandlersOptions {
  settings: Pick<BuildSettings, 'codeEnabled'>;
  windowManager: Pick<WindowManager, 'createWindow'>;
  chosenFolders: ChosenFolders;
  folderConsent: FolderConsent;
  folderPicker: FolderPicker;
  owners: Owners;
  codeSessionManager: CodeSessionManager;
  folderAccessStore: ReturnType<typeof createFolderAccessStore>;
  previewServers: PreviewServers;
  previewSites: PreviewSites;
  git: ReturnType<typeof createGit>;
  terminalManager: TerminalManager;
}

export function createCodeHandlers(options: CodeHandlersOptions): IpcHandlerSet {
  const { codeSessionManager, previewServers, git, terminalManager, chosenFolders, folderConsent } = options;
  const ownerOf = options.owners.callerWindowId.bind(options.owners);
  const whereEnabled =
    <Args extends unknown[], Result>(handler: (...args: Args) => Result) =>
    (...args: Args): Result => {
      if (!options.settings.codeEnabled)
        throw new AppError({ code: ['Code', 'NotAvailable'], message: 'The coding agent is off' });
      return handler(...args);
    };

  /** Throws unless the user has chosen the folder: a page must not decide where programs run. */
  const chosen = (folder: string) => folderConsent.check(folder);

  return bindIpcHandlers(code, {
    openWindow: whereEnabled((_event, projectPath) => {
      options.windowManager.createWindow('code', { searchParams: { projectPath: chosen(projectPath) } });
    }),
    pickFolder: whereEnabled(() => options.folderPicker.pick()),
    setOnView: ({ sender }, isOnView) => options.folderPicker.setFor(sender, isOnView),

    recentFolders(_event, listedBefore = []) {
      for (const folder of listedBefore.toReversed()) {
        if (!codeSessionManager.hasWorkedIn(folder)) continue;
        chosenFolders.add(folder);
        chosenFolders.markUsed(folder);
      }
      return chosenFolders.recent(MAX_RECENT_FOLDERS);
    },
    unlistFolder: (_event, projectPath) => chosenFolders.unlist(projectPath),

    models: () => codeSessionManager.models(),
    start: whereEnabled(async (event, request) => {
      const owner = ownerOf(event);
      chosenFolders.markUsed(await folderConsent.request(request.projectPath, event.sender));
      return codeSessionManager.start(owner, request);
    }),
    sendPrompt: (event, text) => codeSessionManager.sendPrompt(ownerOf(event), text),
    sessions: (event) => codeSessionManager.sessions(ownerOf(event)),
    history: (event) => codeSessionManager.history(ownerOf(event)),
    pendingApprovals: (event) => codeSessionManager.pendingApprovals(ownerOf(event)),
    respondApproval: (event, requestId, decision) =>
      codeSessionManager.respondApproval(ownerOf(event), requestId, decision),
    restoreFiles: (event, toolCallId) => codeSessionManager.restoreFiles(ownerOf(event), toolCallId),
    setAutoApprove: (event, flag) => codeSessionManager.setAutoApprove(ownerOf(event), flag),
    interrupt: (event) => codeSessionManager.interrupt(ownerOf(event)),
    changedFiles: (event) => codeSessionManager.changedFiles(ownerOf(event)),
    stop: (event) => codeSessionManager.stop(ownerOf(event)),

    readFile: (_event, projectPath, file) => readFolderFile(chosen(projectPath), file),
    previewStatic: whereEnabled(
      async (event, projectPath) =>
        (await previewServers.serve(ownerOf(event), chosen(projectPath))).firstUrl,
    ),
    allowPreviewSites: (event, sites) => options.previewSites.allow(ownerOf(event), sites),
    setFolderAccess: whereEnabled((_event, projectPath, grants) =>
      options.folderAccessStore.set(chosen(projectPath), grants),
    ),

    gitStatus: whereEnabled((_event, projectPath) => git.readGitStatus(chosen(projectPath))),
    gitDiff: (_event, projectPath, file) => git.gitFileDiff(chosen(projectPath), file),
    gitInit: whereEnabled(async ({ sender }, projectPath) =>
      git.gitInit(await folderConsent.request(projectPath, sender)),
    ),
    gitCommit: whereEnabled((_event, projectPath, message) => git.gitCommitAll(chosen(projectPath), message)),
    gitCreateBranch: whereEnabled((_event, projectPath, name) =>
      git.gitSwitchNewBranch(chosen(projectPath), name),
    ),
    gitPush: whereEnabled((_event, projectPath) => git.gitPushBranch(chosen(projectPath))),

    terminalOpen: whereEnabled((event, { projectPath, cols, rows }) =>
      terminalManager.open(ownerOf(event), { cwd: chosen(projectPath), cols, rows }),
    ),
    terminalWrite: (event, id, data) => terminalManager.write(ownerOf(event), id, data),
    terminalResize: (event, id, cols, rows) => terminalManager.resize(ownerOf(event), id, cols, rows),
    terminalLeave: (event, id) => terminalManager.leave(ownerOf(event), id),
    terminalClose: (event, id) => terminalManager.close(ownerOf(event), id),
  });
}
