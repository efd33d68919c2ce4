import type { LanguageCode } from '#shared/i18n/language.ts';
import { areaLog } from '#shared/log/area-log.ts';
import type { ApplicationMenuService } from './application-menu.ts';
import type { TaskbarMenuService } from './taskbar-menu.ts';

const log = areaLog('APP_SHELL');

export interface MenuLanguageRefresherOptions {
  applicationMenuService: Pick<ApplicationMenuService, 'generate'>;
  taskbarMenuService: Pick<TaskbarMenuService, 'generate'>;
  i18nService: { on(event: 'languageChanged', listener: (language: LanguageCode) => void): unknown };
}

/** Rebuilds the menus when the language changes, since they are built with fixed texts. */
export class MenuLanguageRefresher {
  readonly #options: MenuLanguageRefresherOptions;
  #isListening = false;

  constructor(options: MenuLanguageRefresherOptions) {
    this.#options = options;
  }

  init(): void {
    if (this.#isListening) return;
    this.#isListening = true;
    this.#options.i18nService.on('languageChanged', (language) => void this.refreshMenus(language));
  }

  async refreshMenus(language: LanguageCode): Promise<void> {
    const { applicationMenuService, taskbarMenuService } = this.#options;
    try {
      await Promise.all([applicationMenuService.generate(), taskbarMenuService.generate()]);
      log.info('언어 변경으로 메뉴 새로고침 완료', language);
    } catch (error) {
      log.error('언어 변경 후 메뉴 새로고침 실패', error);
    }
  }
}
