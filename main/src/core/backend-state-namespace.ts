import path from 'node:path';
import { app } from 'electron';
import { makePrivateFolder } from './paths/private-folder.ts';

/** Gives each service its own user-data folder. Call it before anything reads the path of that folder. */
export function applyBackendStateNamespace(namespace: string): void {
  if (namespace === '') return;
  if (app.isReady()) throw new Error('The namespace must be set before the platform is ready');
  const userDataPath = path.join(app.getPath('userData'), 'backend-state', namespace);
  makePrivateFolder(userDataPath);
  app.setPath('userData', userDataPath);
  console.log('[STATE_NAMESPACE] backend별 사용자 데이터 프로필 적용', { namespace, userDataPath });
}
