import { z } from 'zod';
import type { ConfigService } from '../config/config-service.ts';

export const LAST_UPDATE_CHECK_KEY = 'lastUpdateCheckInfo';

const recordSchema = z.object({ date: z.string(), skippedVersion: z.string() });

/** Remembers which version the user has put off, and on which day. */
export class LastUpdateCheck {
  readonly #configService: Pick<ConfigService, 'get' | 'set'>;

  constructor(configService: Pick<ConfigService, 'get' | 'set'>) {
    this.#configService = configService;
  }

  /** Whether the version may be offered: it is not the one that was put off today. */
  shouldCheckForUpdates(latestVersion: string): boolean {
    const record = this.#read();
    if (!record) return true;
    const today = new Date().toDateString();
    console.log('[AUTO_UPDATER] today:', today, record.date);
    return record.date !== today || record.skippedVersion !== latestVersion;
  }

  saveLastCheckInfo(version: string): void {
    const record = { date: new Date().toDateString(), skippedVersion: version };
    try {
      this.#configService.set(LAST_UPDATE_CHECK_KEY, record);
    } catch (error) {
      console.error('[AUTO_UPDATER] 건너뛴 버전 저장 실패', error);
    }
  }

  /** A damaged record is none: the version is offered once more. */
  #read(): z.infer<typeof recordSchema> | undefined {
    try {
      return recordSchema.safeParse(this.#configService.get(LAST_UPDATE_CHECK_KEY)).data;
    } catch {
      return undefined;
    }
  }
}
