import { expect, test } from 'vitest';
import { normalizeLanguage } from './language.ts';

test.each([
  [' EN-us ', 'en'],
  ['en', 'en'],
  ['ko-KR', 'ko'],
  ['en_US', 'ko'],
  ['ja', 'ko'],
  ['', 'ko'],
  [null, 'ko'],
  [{ language: 'en' }, 'ko'],
])('%j becomes %s', (value, language) => {
  expect(normalizeLanguage(value)).toBe(language);
});
