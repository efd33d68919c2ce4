import { BrowserWindow, type IpcMainInvokeEvent } from 'electron';
import { AppError } from '#shared/errors/app-error.ts';
import { docSync, type RefreshRequest } from '#shared/ipc/namespaces/doc-sync.ts';
import { bindIpcHandlers, type IpcHandlerSet } from '../../core/ipc/bind-handlers.ts';
import { type ProjectWindowsOptions, windowsOfProject } from '../../core/windows/project-windows.ts';
import { docSyncLog } from './log/doc-sync-log.ts';
import { findFileProblem } from './pages/find-file-problem.ts';
import { findProjectPaths, listProjectFolder } from './pages/project-paths.ts';
import { toProjectDocument } from './pages/renderer-event-sender.ts';
import { readProjectTextFile } from './pages/text-file.ts';
import type { DocumentFolders } from './scanning/contract.ts';
import type { DocSyncService } from './service.ts';

const log = docSyncLog('document-sync', 'doc-sync-ipc');

export interface DocSyncHandlerOptions extends ProjectWindowsOptions {
  documentFolders: Pick<DocumentFolders, 'validateGlobPattern'>;
}

/** What pages ask of document sync. Folders are looked into only where the asking window shows them. */
export function createDocSyncHandlers(
  service: DocSyncService,
  options: DocSyncHandlerOptions,
): IpcHandlerSet {
  const projectPathOf = ({ sender }: IpcMainInvokeEvent): string => {
    const window = BrowserWindow.fromWebContents(sender);
    const projectPath = window && options.windowManager.getProjectPathForWindow(window);
    if (projectPath) return projectPath;
    const code = ['DocSyncIPC', 'ProjectPathMissing'];
    throw new AppError({ code, message: 'Project path is not available' });
  };
  return bindIpcHandlers(docSync, {
    refresh: (_event, projectId, request) => refresh(service, projectId, request),
    forceRefresh: (_event, projectId) => service.forceRefresh(projectId),
    forceRefreshFile: (_event, projectId, path) => service.forceRefreshFile(projectId, path),
    hasContent: (_event, projectId, path, md5Hash) => service.hasContent(projectId, path, md5Hash),
    findPaths: (_event, projectId, md5Hashes) => service.findPaths(projectId, md5Hashes),
    readTextFile: (event, path) => readProjectTextFile(projectPathOf(event), path),
    findFileProblem: (event, path) => findFileProblem(projectPathOf(event), path),
    fetchLatestDocuments: async (_event, projectId) =>
      (await service.fetchLatestDocuments(projectId)).map(toProjectDocument),
    validateGlobPattern: (_event, pattern) => options.documentFolders.validateGlobPattern(pattern),
    requestDocumentRefresh: (_event, projectId) => service.refreshDocuments(projectId),
    updateScopeGroupState({ sender }, projectId, state) {
      const pages = windowsOfProject(projectId, options).map(({ webContents }) => webContents);
      // A window on its way to the project takes over what those have chosen that are there.
      if (pages.length === 0 || pages.includes(sender)) service.updateScopeGroupState(projectId, state);
    },
    getBusyState: (_event, projectId) => service.getBusyStateForProjectId(projectId),
    findProjectPaths: (event, input) => findProjectPaths(projectPathOf(event), input),
    listProjectFolder: (event, input) => listProjectFolder(projectPathOf(event), input),
  });
}

async function refresh(service: DocSyncService, projectId: number, request?: RefreshRequest): Promise<void> {
  const { source = 'unknown', mode = 'submit_all' } = request ?? {};
  const payload = { projectId, source, mode };
  await log.step('doc_sync_refresh_ipc', () => service.refresh(projectId, request), { payload });
}
