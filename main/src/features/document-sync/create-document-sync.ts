import { app, dialog, net, session } from 'electron';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import type { ConfigService } from '../../core/config/config-service.ts';
import type { Feature } from '../../core/feature.ts';
import { sharedSessionFetch } from '../../core/http/clients.ts';
import type { I18nService } from '../../core/i18n/i18n-service.ts';
import type { ProjectWindowsOptions } from '../../core/windows/project-windows.ts';
import { createDocSyncHandlers } from './handlers.ts';
import { type ScopeSelectionOptions, scanScopeSelectionEntries } from './pages/scope-selection.ts';
import { captureDocSyncFailureReport, type SendMessage } from './reports/capture-report.ts';
import { PermanentFailureReporter } from './reports/failure-reporter.ts';
import { failureReportSentAt } from './reports/sent-at.ts';
import type { DocumentFolders } from './scanning/contract.ts';
import { createDocSyncHttpTransport } from './server/transport.ts';
import { DocSyncService } from './service.ts';
import { resolveDocSyncPlaces } from './storage.ts';

export interface DocumentSyncOptions extends ProjectWindowsOptions {
  settings: BuildSettings;
  configService: Pick<ConfigService, 'get' | 'set' | 'on'>;
  i18nService: Pick<I18nService, 'translate'>;
  authService: { tryReauthWithTokenFromVault(): Promise<void> };
  errorReporter: { sendMessage: SendMessage };
  documentFolders: DocumentFolders;
}

/** Takes the documents of open projects to the service and keeps them in step with it. */
export function createDocumentSync(options: DocumentSyncOptions) {
  const { settings, configService, authService, errorReporter, documentFolders } = options;
  const failureReporter = new PermanentFailureReporter({
    capture: (report) =>
      captureDocSyncFailureReport((message, details) => errorReporter.sendMessage(message, details), report),
    loadSentAt: () => failureReportSentAt.load(configService),
    saveSentAt: (sentAt) => failureReportSentAt.save(configService, sentAt),
    isOnline: () => net.isOnline(),
  });
  const docSyncService = new DocSyncService({
    ...options,
    translate: options.i18nService.translate,
    dialogs: dialog,
    places: resolveDocSyncPlaces({
      userDataPath: app.getPath('userData'),
      isPackaged: app.isPackaged,
      releaseChannel: settings.releaseChannel,
    }),
    transport: createDocSyncHttpTransport(sharedSessionFetch(settings), () =>
      authService.tryReauthWithTokenFromVault(),
    ),
    resolveProxy: (url) => session.fromPartition(settings.sharedSessionPartition).resolveProxy(url),
    onPermanentFailure: (failure) => failureReporter.record(failure),
  });
  docSyncService.init();
  const documentScans = {
    countSupportedFiles: documentFolders.countSupportedFiles,
    scanScopeSelectionEntries: (projectPath: string, request: ScopeSelectionOptions) =>
      scanScopeSelectionEntries(documentFolders, projectPath, request),
    setResolver: (resolver: (projectId: number) => string[] | null) => docSyncService.setResolver(resolver),
  };
  return {
    services: { docSyncService, documentScans },
    handlers: [createDocSyncHandlers(docSyncService, options)],
    async dispose() {
      failureReporter.flush();
      await docSyncService.dispose();
    },
  } satisfies Feature;
}
