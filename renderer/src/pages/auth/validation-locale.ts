import { z } from 'zod';
import { en, ko } from 'zod/locales';
import { onConfigChanged, readConfig } from '#renderer/shared/config/page-config.ts';
import { type LanguageCode, supportedLanguages } from '#shared/i18n/language.ts';
import { areaLog } from '#shared/log/area-log.ts';

const log = areaLog('VALIDATION');

const locales = { ko, en };

/** Keeps the schema library's own messages in the application's language. */
export class ValidationLocaleLoader {
  #started: Promise<void> | undefined;

  /** Runs once. If the configuration can't be read, the library's messages stay as they are. */
  init(): Promise<void> {
    this.#started ??= this.#start().catch((error) => {
      log.warn('검증 메시지 언어 초기화 실패', error);
    });
    return this.#started;
  }

  async #start(): Promise<void> {
    onConfigChanged(({ key, value }) => {
      if (key === 'language') load(value);
    });
    const stored = await readConfig('language');
    if (stored.ok) load(stored.data);
  }
}

function load(language: unknown): void {
  if (isSupported(language)) z.config(locales[language]());
}

function isSupported(language: unknown): language is LanguageCode {
  return supportedLanguages.some((supported) => supported === language);
}
