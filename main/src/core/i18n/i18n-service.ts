import { app } from 'electron';
import i18next from 'i18next';
import type { TranslationKey } from '#shared/i18n/keys.ts';
import { type LanguageCode, normalizeLanguage } from '#shared/i18n/language.ts';
import { i18nOptions } from '#shared/i18n/options.ts';
import { errorConsoleLogger } from '#shared/log/error-console-logger.ts';
import type { ConfigService } from '../config/config-service.ts';
import { ServiceEventEmitter } from '../service-event-emitter.ts';

export type Translate = (key: TranslationKey, values?: Record<string, unknown>) => string;

/** Translates menus, dialogs and notifications to the language in the user's settings. */
export class I18nService extends ServiceEventEmitter<{ languageChanged: [language: LanguageCode] }> {
  readonly #configService: ConfigService;
  readonly #texts = i18next.createInstance();

  constructor(configService: ConfigService) {
    super();
    this.#configService = configService;
  }

  get language(): LanguageCode {
    return normalizeLanguage(this.#texts.language);
  }

  /** Call it when the text is shown: the result does not follow later changes of language. */
  readonly translate: Translate = (key, values) => this.#texts.t(key, values);

  async init(): Promise<void> {
    const language = normalizeLanguage(this.#readStoredLanguage() || app.getLocale());
    await this.#texts.init({ ...i18nOptions, lng: language });
    this.#texts.on('languageChanged', () => this.emit('languageChanged', this.language));
    this.#configService.on('changed', ({ key, value }) => {
      if (key === 'language' && typeof value === 'string') this.#switchTo(normalizeLanguage(value));
    });
    // Pages read the stored language only, so it has to be stored before the first window opens.
    this.#configService.set('language', language);
  }

  /** A damaged setting must not leave the application without texts. */
  #readStoredLanguage(): string | null {
    try {
      return this.#configService.get('language');
    } catch (error) {
      errorConsoleLogger.warn(error);
      return null;
    }
  }

  /** Does not write the setting: two quick changes would trigger each other endlessly. */
  #switchTo(language: LanguageCode): void {
    if (language !== this.language) void this.#texts.changeLanguage(language);
  }
}
