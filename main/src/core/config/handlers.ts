import { bindIpcHandlers, type IpcHandlerSet } from '#shared/ipc/contract.ts';
import { ipcContractRegistry } from '#shared/ipc/registry.ts';
import type { MainIpcHandlers } from '../ipc/handler-registry.ts';
import type { ConfigService } from './config-service.ts';

export function createConfigHandlers(configService: Pick<ConfigService, 'get' | 'set'>): IpcHandlerSet {
  const handlers: MainIpcHandlers<'config'> = {
    get: (key) => configService.get(key),
    set: (key, value) => configService.set(key, value),
  };
  return bindIpcHandlers(ipcContractRegistry.config, handlers);
}
