import { requireReady } from '../environment/readiness.ts';
import { ClientRequest } from './client-request.ts';
import { Session } from './session.ts';

/** Uses the default session. */
export const net = {
  fetch: (...args: Parameters<Session['fetch']>): Promise<Response> => Session.defaultSession.fetch(...args),
  request(...args: ConstructorParameters<typeof ClientRequest>): ClientRequest {
    requireReady('net module can only be used after app is ready');
    return new ClientRequest(...args);
  },
  isOnline: (): boolean => true,
  online: true,
};
