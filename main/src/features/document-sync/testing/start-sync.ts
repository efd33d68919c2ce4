import { productionSettings } from '#shared/settings/build-settings.ts';
import { settingValue } from '#shared/settings/user-settings.ts';
import type { PermanentFailure } from '../jobs/runner.ts';
import { createScanning } from '../scanning/create-scanning.ts';
import { createDocSyncHttpTransport } from '../server/transport.ts';
import { DocSyncService, type DocSyncServiceOptions } from '../service.ts';
import { resolveDocSyncPlaces } from '../storage.ts';

export interface TestSyncOptions extends Partial<DocSyncServiceOptions> {
  apiBaseUrl: string;
  /** With the cookies of somebody who is signed in. */
  fetch(url: string, init: RequestInit): Promise<Response>;
  userDataPath: string;
}

/** Document sync as the application has it, without windows unless they are given. */
export function startTestSync({ apiBaseUrl, fetch, userDataPath, ...options }: TestSyncOptions) {
  const settings = { ...productionSettings, apiBaseUrl };
  const scanning = createScanning({ settings, maxHashThreads: 2 });
  const failures: PermanentFailure[] = [];
  const service = new DocSyncService({
    settings,
    configService: { get: (key) => settingValue(key, null), on: () => () => {} },
    windowManager: { getWorkspaceWindows: () => [], getProjectPathForWindow: () => null },
    projectService: { getProjectId: () => null },
    translate: (key) => key,
    dialogs: { showMessageBox: () => Promise.reject(new Error('Nobody is there')) },
    places: resolveDocSyncPlaces({ userDataPath, isPackaged: false, releaseChannel: 'test' }),
    transport: createDocSyncHttpTransport(fetch, () => Promise.reject(new Error('Signed out'))),
    ...scanning.services,
    onPermanentFailure: (failure) => failures.push(failure),
    ...options,
  });
  service.init();
  return {
    service,
    failures,
    async close() {
      await service.dispose();
      await scanning.dispose();
    },
  };
}
