import { areaLog } from '#shared/log/area-log.ts';
import type { SettingValue } from '#shared/settings/user-settings.ts';
import type { ConfigService } from '../config/config-service.ts';

const log = areaLog('AUTO_UPDATER');

/** Remembers which version the user has skipped, and on which day. */
export class LastUpdateCheck {
  readonly #configService: Pick<ConfigService, 'get' | 'set'>;

  constructor(configService: Pick<ConfigService, 'get' | 'set'>) {
    this.#configService = configService;
  }

  /** False if the user has skipped this version today. */
  shouldCheckForUpdates(latestVersion: string): boolean {
    const record = this.#read();
    if (!record) return true;
    const today = new Date().toDateString();
    log.info('today:', today, record.date);
    return record.date !== today || record.skippedVersion !== latestVersion;
  }

  saveLastCheckInfo(version: string): void {
    const record = { date: new Date().toDateString(), skippedVersion: version };
    try {
      this.#configService.set('lastUpdateCheckInfo', record);
    } catch (error) {
      log.error('건너뛴 버전 저장 실패', error);
    }
  }

  /** A damaged record counts as none. */
  #read(): SettingValue<'lastUpdateCheckInfo'> {
    try {
      return this.#configService.get('lastUpdateCheckInfo');
    } catch {
      return null;
    }
  }
}
