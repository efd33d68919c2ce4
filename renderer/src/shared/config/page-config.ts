import { atom, getDefaultStore } from 'jotai';
import type { IpcResult } from '#shared/ipc/contract.ts';
import type { ConfigChange } from '#shared/ipc/namespaces/config.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { type SettingKey, type SettingValue, settingValue } from '#shared/settings/user-settings.ts';
import { isDone } from '../errors/ipc-failure.ts';

const log = areaLog('CONFIG_RENDERER');

type ConfigListener = (change: ConfigChange) => void | Promise<void>;

/** The last value that this page has seen of each key. */
export const configValuesAtom = atom<Readonly<Partial<Record<SettingKey, unknown>>>>({});

const listeners = new Set<ConfigListener>();
let stopSync: (() => void) | undefined;

/** Asks the main process; a value also goes into the page's cache. */
export async function readConfig(key: SettingKey): Promise<IpcResult<unknown>> {
  const result = await window.torvan.config.get(key);
  if (result.ok && result.data !== null) cacheValue(key, result.data);
  return result;
}

/** The value that holds now; the default if it can't be read. */
export async function readSetting<Key extends SettingKey>(key: Key): Promise<SettingValue<Key>> {
  const result = await readConfig(key);
  return settingValue(key, result.ok ? result.data : null);
}

/** Shows the value at once and stores it without waiting; what could not be stored is as it was. */
export function writeConfig<Key extends SettingKey>(key: Key, value: SettingValue<Key>): void {
  cacheValue(key, value);
  void store(key, value);
}

async function store(key: SettingKey, value: unknown): Promise<void> {
  const result = await window.torvan.config.set(key, value);
  if (isDone(result)) return;
  log.error('설정 저장 실패', { key, error: result.error });
  const stored = await window.torvan.config.get(key);
  if (stored.ok) cacheValue(key, stored.data);
}

/** The listener hears of a change after the cache has taken it. Returns its remover. */
export function onConfigChanged(listener: ConfigListener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Follows the changes of every window. Returns a stop function; a second call changes nothing. */
export function startConfigSync(): () => void {
  if (stopSync) return stopSync;
  const unsubscribe = window.torvan.config.setListener('changed', handleChange);
  const stop = () => {
    if (stopSync !== stop) return;
    stopSync = undefined;
    unsubscribe();
  };
  stopSync = stop;
  return stop;
}

function handleChange(change: ConfigChange): void {
  cacheValue(change.key, change.value);
  for (const listener of [...listeners]) void notify(listener, change);
}

async function notify(listener: ConfigListener, change: ConfigChange): Promise<void> {
  try {
    await listener(change);
  } catch (error) {
    log.error('설정 변경 리스너 처리 실패', error);
  }
}

function cacheValue(key: SettingKey, value: unknown): void {
  getDefaultStore().set(configValuesAtom, (values) => ({ ...values, [key]: value }));
}
