import path from 'node:path';
import { app } from 'electron';
import { areaLog } from '#shared/log/area-log.ts';
import { makePrivateFolder } from './paths/private-folder.ts';

const log = areaLog('STATE_NAMESPACE');

/** Gives each service its own user-data folder. Call it before anything reads the path of that folder. */
export function applyBackendStateNamespace(namespace: string): void {
  if (namespace === '') return;
  if (app.isReady()) throw new Error('The namespace must be set before the platform is ready');
  const userDataPath = path.join(app.getPath('userData'), 'backend-state', namespace);
  makePrivateFolder(userDataPath);
  app.setPath('userData', userDataPath);
  log.info('backend별 사용자 데이터 프로필 적용', { namespace, userDataPath });
}
