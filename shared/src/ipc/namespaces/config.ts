import type { SettingKey } from '../../settings/user-settings.ts';
import { defineIpcContract, ipcEvent, ipcMethod } from '../contract.ts';

export interface ConfigChange {
  key: SettingKey;
  /** Null if the setting was deleted. */
  value: unknown;
}

export const config = defineIpcContract('config', {
  get: ipcMethod<(key: SettingKey) => unknown>(),
  set: ipcMethod<(key: SettingKey, value: unknown) => void>(),

  changed: ipcEvent<[change: ConfigChange]>({ addsUp: true }),
});
