import type { WebContents } from 'electron';
import { AppError } from '#shared/errors/app-error.ts';
import { config } from '#shared/ipc/namespaces/config.ts';
import type { SettingKey, SettingValue } from '#shared/settings/user-settings.ts';
import { bindIpcHandlers, type IpcHandlerSet } from '../ipc/bind-handlers.ts';
import type { ConfigService } from './config-service.ts';

export interface ConfigHandlersOptions {
  configService: Pick<ConfigService, 'get' | 'set'>;
  /** Whether the page is one that shows the settings. All others only offer the language. */
  showsSettings(page: WebContents): boolean;
}

export function createConfigHandlers({ configService, showsSettings }: ConfigHandlersOptions): IpcHandlerSet {
  return bindIpcHandlers(config, {
    get: (_event, key) => configService.get(key),
    set({ sender }, key, value) {
      if (key !== 'language' && !showsSettings(sender))
        throw new AppError({ code: ['Config', 'NotAllowed'], message: 'The page may not change this', key });
      configService.set(key, value as SettingValue<SettingKey>);
    },
  });
}
