import { BrowserWindow } from 'electron';
import { AppError } from '#shared/errors/app-error.ts';
import type { ConfigChange } from '#shared/ipc/namespaces/config.ts';
import { type SettingKey, type SettingValue, settingValue } from '#shared/settings/user-settings.ts';
import { createSender } from '../ipc/senders.ts';
import { ServiceEventEmitter } from '../service-event-emitter.ts';
import type { ConfigRepository } from './config-repository.ts';

/** The user's settings. Each change is emitted in the main process (`changed`) and sent to every window. */
export class ConfigService extends ServiceEventEmitter<{ changed: [change: ConfigChange] }> {
  readonly #repository: ConfigRepository;

  constructor(repository: ConfigRepository) {
    super();
    this.#repository = repository;
  }

  get<Key extends SettingKey>(key: Key): SettingValue<Key> {
    return settingValue(key, this.#parse(key, this.#repository.get(key)));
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
    if (text === this.#repository.get(key)) return;
    this.#repository.set(key, text);
    this.broadcast(key, value);
  }

  delete(key: SettingKey): void {
    if (this.#repository.get(key) === null) return;
    this.#repository.delete(key);
    this.broadcast(key, null);
  }

  broadcast(key: SettingKey, value: unknown): void {
    this.emit('changed', { key, value });
    for (const window of BrowserWindow.getAllWindows()) {
      if (window.isDestroyed()) continue;
      try {
        createSender(window).config.changed({ key, value });
      } catch (error) {
        console.error(
          '[CONFIG] 창에 설정 변경 브로드캐스트 실패',
          { windowId: window.id, key, value },
          error,
        );
      }
    }
  }
}
