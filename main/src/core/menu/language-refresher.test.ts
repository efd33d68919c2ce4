import { EventEmitter } from 'node:events';
import { expect, test, vi } from 'vitest';
import type { LanguageCode } from '#shared/i18n/language.ts';
import { MenuLanguageRefresher } from './language-refresher.ts';

test('a change of language rebuilds both menus once, and errors are only logged', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const i18nService = new EventEmitter<{ languageChanged: [LanguageCode] }>();
  const menuBar = vi.fn().mockRejectedValue(new Error('no menu'));
  const taskbar = vi.fn().mockResolvedValue(undefined);
  const refresher = new MenuLanguageRefresher({
    applicationMenuService: { generate: menuBar },
    taskbarMenuService: { generate: taskbar },
    i18nService,
  });
  refresher.init();
  refresher.init();
  i18nService.emit('languageChanged', 'en');
  expect(menuBar).toHaveBeenCalledOnce();
  expect(taskbar).toHaveBeenCalledOnce();
  return expect.poll(() => console.error).toHaveBeenCalledOnce();
});
