import { defineIpcContract, ipcEvent, ipcMethod } from '../contract.ts';

export interface ConfigChange {
  key: string;
  /** Null after a delete. */
  value: unknown;
}

export const config = defineIpcContract('config', {
  get: ipcMethod<(key: string) => unknown>(),
  set: ipcMethod<(key: string, value: unknown) => void>(),

  changed: ipcEvent<[change: ConfigChange]>({ addsUp: true }),
});
