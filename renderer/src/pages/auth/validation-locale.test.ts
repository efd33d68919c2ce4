// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { z } from 'zod';
import { startConfigSync } from '#renderer/shared/config/page-config.ts';
import { publishTestBridge } from '#renderer/shared/testing/test-bridge.ts';
import { ValidationLocaleLoader } from './validation-locale.ts';

const message = () => z.string().safeParse(1).error?.issues[0]?.message;

test('the library speaks the stored language and follows its changes', async () => {
  const { emit } = publishTestBridge();
  startConfigSync();
  vi.mocked(window.torvan.config.get).mockResolvedValue({ ok: true, data: 'ko' });
  const loader = new ValidationLocaleLoader();
  await Promise.all([loader.init(), loader.init()]);
  expect(window.torvan.config.get).toHaveBeenCalledOnce();
  expect(message()).toMatch(/잘못된 입력/);
  emit('config', 'changed', { key: 'language', value: 'fr' });
  expect(message()).toMatch(/잘못된 입력/);
  emit('config', 'changed', { key: 'language', value: 'en' });
  expect(message()).toMatch(/Invalid input/);
});
