// @vitest-environment jsdom
import i18next from 'i18next';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startConfigSync } from '../config/page-config.ts';
import { publishTestBridge, type TestBridge } from '../testing/test-bridge.ts';
import { chooseLanguage } from './choose-language.ts';
import { PageI18nService } from './page-i18n-service.ts';

let emit: TestBridge['emit'];
let stop: () => void;

beforeEach(() => {
  ({ emit } = publishTestBridge());
  stop = startConfigSync();
});
afterEach(() => stop());

test.each([
  [{ ok: true, data: 'en-US' } as const, 'en'],
  [{ ok: true, data: 'fr' } as const, 'ko'],
  [{ ok: true, data: null } as const, 'ko'],
  [{ ok: false, error: 'damaged' } as const, 'ko'],
])('the stored language %j starts the page in %s, and nothing is stored', async (stored, language) => {
  vi.mocked(window.torvan.config.get).mockResolvedValue(stored);
  await new PageI18nService().init();
  expect(i18next.language).toBe(language);
  expect(document.documentElement.lang).toBe(language);
  expect(window.torvan.config.set).not.toHaveBeenCalled();
});

test('a page follows the language of the others without storing it again', async () => {
  await new PageI18nService().init();
  emit('config', 'changed', { key: 'language', value: 'en' });
  emit('config', 'changed', { key: 'sync.pollingIntervalSec', value: 'ko' });
  await expect.poll(() => i18next.t('errors:folderAccessError')).toBe('Folder access error');
  expect(window.torvan.config.set).not.toHaveBeenCalled();
});

test("the user's own choice shows at once and is stored once", async () => {
  await new PageI18nService().init();
  chooseLanguage('en');
  expect(i18next.language).toBe('en');
  emit('config', 'changed', { key: 'language', value: 'en' });
  expect(window.torvan.config.set).toHaveBeenCalledExactlyOnceWith('language', 'en');
});
