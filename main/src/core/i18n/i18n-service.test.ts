/*
 * Runs the language service against a real configuration on an in-memory database, replacing only
 * the system's locale. The tests cover how the first language is chosen and stored, and how later
 * changes of the setting reach listeners.
 */
import { DatabaseSync } from 'node:sqlite';
import { app } from 'electron';
import { beforeEach, expect, test, vi } from 'vitest';
import { Admission } from '../admission.ts';
import { ConfigRepository } from '../config/config-repository.ts';
import { ConfigService } from '../config/config-service.ts';
import { I18nService } from './i18n-service.ts';

let db: DatabaseSync;
let config: ConfigService;
let i18n: I18nService;

beforeEach(() => {
  db = new DatabaseSync(':memory:');
  config = new ConfigService(new ConfigRepository({ db }), new Admission());
  i18n = new I18nService(config);
});

// A stored language wins over the system's, and regional forms are reduced to the base language.
// An unsupported system language such as "fr-FR" gives "ko".
test.each([
  [null, 'en-GB', 'en'],
  [null, 'fr-FR', 'ko'],
  ['en', 'ko-KR', 'en'],
  ['EN-us', 'ko-KR', 'en'],
])(
  'stored %s with system language %s gives %s, which is stored for the pages',
  async (stored, locale, expected) => {
    vi.spyOn(app, 'getLocale').mockReturnValue(locale);
    if (stored) config.set('language', stored);
    await i18n.init();
    expect(i18n.language).toBe(expected);
    expect(config.get('language')).toBe(expected);
  },
);

test('follows the setting, emits each change once and never writes the setting', async () => {
  config.set('language', 'ko');
  await i18n.init();
  const languages: string[] = [];
  // Translating inside the listener shows that the new texts are already in use when the event is
  // emitted.
  i18n.on('languageChanged', (language) =>
    languages.push(`${language}: ${i18n.translate('menu:openFolder')}`),
  );
  const write = vi.spyOn(config, 'set');

  config.set('language', 'en');
  config.set('language', 'en-US');
  config.set('language', null);
  config.set('lastUpdateCheckInfo', null);
  config.set('language', 'ko');

  await expect.poll(() => languages).toEqual(['en: Open Folder…', 'ko: 폴더 열기']);
  // The five writes are the test's own calls above, so the service added none.
  expect(write).toHaveBeenCalledTimes(5);
});

test('a damaged setting leaves the translations intact', async () => {
  // Written straight to the table, because "{" is not valid JSON.
  db.exec("INSERT INTO config VALUES ('language', '{')");
  vi.spyOn(app, 'getLocale').mockReturnValue('en');
  await i18n.init();
  expect(i18n.translate('menu:openFolder')).toBe('Open Folder…');
  expect(config.get('language')).toBe('en');
});

test('values are inserted without escaping', async () => {
  config.set('language', 'en');
  await i18n.init();
  // HTML escaping would turn the angle brackets into entities.
  expect(i18n.translate('computerUse:overlay.askApp', { app: '<Notes>' })).toContain('<Notes>');
});
