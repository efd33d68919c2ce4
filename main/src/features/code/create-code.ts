import { app, session } from 'electron';
import { AppError } from '#shared/errors/app-error.ts';
import { textOfError } from '#shared/errors/error-text.ts';
import { code } from '#shared/ipc/namespaces/code.ts';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import type { Feature } from '../../core/feature.ts';
import type { I18nService } from '../../core/i18n/i18n-service.ts';
import type { IpcHandlers } from '../../core/ipc/bind-handlers.ts';
import type { Processes } from '../../core/processes/processes.ts';
import type { FolderSelectDialog } from '../../core/shell/folder-select-dialog.ts';
import type { WindowManager } from '../../core/windows/window-manager.ts';
import { HarnessDriver } from './agent/harness/harness-driver.ts';
import { Gateway } from './agent/service/gateway.ts';
import { CodeSessionManager } from './agent/sessions/session-manager.ts';
import { noSurroundings } from './agent/sessions/surroundings.ts';
import { createBinaryFinder } from './find-binaries.ts';
import { Owners } from './owners.ts';

export interface CodeOptions {
  settings: BuildSettings;
  processes: Processes;
  windowManager: Pick<WindowManager, 'createWindow'>;
  folderSelectDialog: Pick<FolderSelectDialog, 'show'>;
  i18nService: Pick<I18nService, 'translate'>;
}

/** The coding agent, which works in folders that people choose. */
export function createCode(options: CodeOptions) {
  const { settings, processes, windowManager, folderSelectDialog, i18nService } = options;
  const textOf = (error: unknown) => textOfError(error, i18nService.translate);
  const surroundings = noSurroundings;
  const owners = new Owners((owner) => {
    surroundings.release(owner);
    void codeSessionManager.stop(owner);
  });
  const codeSessionManager = new CodeSessionManager({
    userDataPath: app.getPath('userData'),
    findBinaries: createBinaryFinder(processes),
    gateway: new Gateway({
      settings,
      sharedSession: session.fromPartition(settings.sharedSessionPartition),
    }),
    surroundings,
    publish: (owner, event) => owners.codeSender(owner)?.event(event),
    createDriver: (driver) => new HarnessDriver({ ...driver, processes, textOf }),
  });
  const ownerOf = owners.callerWindowId.bind(owners);
  const assertCodeEnabled = () => {
    if (!settings.codeEnabled)
      throw new AppError({ code: ['Code', 'NotAvailable'], message: 'The coding agent is off' });
  };

  const handlers: Partial<IpcHandlers<typeof code>> = {
    openWindow(_event, projectPath) {
      assertCodeEnabled();
      windowManager.createWindow('code', { searchParams: { projectPath } });
    },
    pickFolder(_event, { title, buttonLabel }) {
      assertCodeEnabled();
      return folderSelectDialog.show({ title, buttonLabel });
    },
    models: () => codeSessionManager.models(),
    start(event, request) {
      assertCodeEnabled();
      return codeSessionManager.start(ownerOf(event), request);
    },
    sendPrompt: (event, text) => codeSessionManager.sendPrompt(ownerOf(event), text),
    sessions: (event) => codeSessionManager.sessions(ownerOf(event)),
    history: (event) => codeSessionManager.history(ownerOf(event)),
    pendingApprovals: (event) => codeSessionManager.pendingApprovals(ownerOf(event)),
    respondApproval: (event, requestId, decision) =>
      codeSessionManager.respondApproval(ownerOf(event), requestId, decision),
    setAutoApprove: (event, flag) => codeSessionManager.setAutoApprove(ownerOf(event), flag),
    interrupt: (event) => codeSessionManager.interrupt(ownerOf(event)),
    changedFiles: (event) => codeSessionManager.changedFiles(ownerOf(event)),
    stop: (event) => codeSessionManager.stop(ownerOf(event)),
  };
  return {
    services: { codeSessionManager },
    handlers: [{ contract: code, handlers }],
    dispose: () => codeSessionManager.stopAll(),
  } satisfies Feature;
}
