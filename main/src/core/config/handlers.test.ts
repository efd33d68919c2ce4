import { expect, test } from 'vitest';
import { createConfigHandlers } from './handlers.ts';
import { createTestConfig } from './testing/test-config.ts';

test('pages without settings change the language alone', () => {
  const configService = createTestConfig();
  const { handlers } = createConfigHandlers({ configService, showsSettings: (page) => page.id === 1 });
  const set = (id: number, key: string, value: string) =>
    (handlers as { set(...args: unknown[]): void }).set({ sender: { id } }, key, value);
  set(2, 'language', 'en');
  expect(() => set(2, 'computerUse.mode', 'allow_all')).toThrow('may not change');
  expect(configService.get('computerUse.mode')).toBe('off');
  set(1, 'computerUse.mode', 'ask');
  expect([configService.get('language'), configService.get('computerUse.mode')]).toEqual(['en', 'ask']);
});
