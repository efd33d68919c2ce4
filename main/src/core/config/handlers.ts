import { config } from '#shared/ipc/namespaces/config.ts';
import type { SettingKey, SettingValue } from '#shared/settings/user-settings.ts';
import { bindIpcHandlers, type IpcHandlerSet } from '../ipc/bind-handlers.ts';
import type { ConfigService } from './config-service.ts';

export function createConfigHandlers(configService: Pick<ConfigService, 'get' | 'set'>): IpcHandlerSet {
  return bindIpcHandlers(config, {
    get: (_event, key) => configService.get(key),
    set: (_event, key, value) => configService.set(key, value as SettingValue<SettingKey>),
  });
}
