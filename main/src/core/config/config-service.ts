import { BrowserWindow } from 'electron';
import { AppError } from '#shared/errors/app-error.ts';
import type { ConfigChange } from '#shared/ipc/namespaces/config.ts';
import { areaLog } from '#shared/log/area-log.ts';
import {
  isAccountSetting,
  type SettingKey,
  type SettingValue,
  settingValue,
} from '#shared/settings/user-settings.ts';
import type { Admission } from '../admission.ts';
import { createSender } from '../ipc/senders.ts';
import { ServiceEventEmitter } from '../service-event-emitter.ts';
import type { ConfigRepository } from './config-repository.ts';

const log = areaLog('CONFIG');

/**
 * The settings of the computer and those of the signed-in account. Each change is emitted in the main process
 * (`changed`) and sent to every window.
 */
export class ConfigService extends ServiceEventEmitter<{ changed: [change: ConfigChange] }> {
  readonly #repository: ConfigRepository;
  readonly #admission: Pick<Admission, 'isGranted' | 'accountId'>;

  constructor(repository: ConfigRepository, admission: Pick<Admission, 'isGranted' | 'accountId'>) {
    super();
    this.#repository = repository;
    this.#admission = admission;
  }

  /** While nobody is signed in, settings of an account have their defaults. */
  get<Key extends SettingKey>(key: Key): SettingValue<Key> {
    const hasOwner = !isAccountSetting(key) || this.#admission.isGranted;
    return settingValue(key, this.#parse(key, hasOwner ? this.#repository.get(this.#storedKey(key)) : null));
  }

  #storedKey(key: SettingKey): string {
    return isAccountSetting(key) ? accountKey(this.#admission.accountId, key) : key;
  }

  #parse(key: SettingKey, raw: string | null): unknown {
    if (raw === null) return null;
    try {
      return JSON.parse(raw);
    } catch {
      throw new AppError({ code: ['Config', 'JsonParse'], message: 'Config값 JSON 파싱 실패', key, raw });
    }
  }

  /** Values are compared by their JSON text, so an object with reordered keys counts as changed. */
  set<Key extends SettingKey>(key: Key, value: SettingValue<Key>): void {
    const text = JSON.stringify(value);
    if (text === undefined) {
      throw new AppError({
        code: ['Config', 'NoJsonForm'],
        message: 'Config값을 JSON으로 저장할 수 없음',
        key,
      });
    }
    const storedKey = this.#storedKey(key);
    if (text === this.#repository.get(storedKey)) return;
    this.#repository.set(storedKey, text);
    this.broadcast(key, value);
  }

  broadcast(key: SettingKey, value: unknown): void {
    this.emit('changed', { key, value });
    for (const window of BrowserWindow.getAllWindows()) {
      if (window.isDestroyed()) continue;
      try {
        createSender(window).config.changed({ key, value });
      } catch (error) {
        log.error('창에 설정 변경 브로드캐스트 실패', { windowId: window.id, key, value }, error);
      }
    }
  }
}

/** Under which key the store has an account's setting. */
export function accountKey(accountId: number, key: string): string {
  return `account.${accountId}.${key}`;
}
