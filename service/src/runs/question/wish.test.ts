import { expect, test } from 'vitest';
import en from '#shared/i18n/en/chat.json' with { type: 'json' };
import ko from '#shared/i18n/ko/chat.json' with { type: 'json' };
import { quickActions } from '../../conversations/quick-actions.ts';
import { readWish } from './wish.ts';

/** What the quick actions lead to, by their ids; the others are answered in words. */
const wishes: Record<number, object> = { 1: { draft: {} }, 4: { file: { format: 'csv' } } };

test.each(
  quickActions.flatMap(
    (action) =>
      [
        { action, language: 'ko' },
        { action, language: 'en' },
      ] as const,
  ),
)('a question with quick action $action.id in $language', ({ action: { id, title, prompt }, language }) => {
  const frame = { ko, en }[language].quickActionPromptTemplate;
  const instructions = frame
    .replace('{{title}}', title[language] ?? '')
    .replace('{{prompt}}', prompt?.[language] ?? '');
  const { about, ...wish } = readWish('GW-200', instructions);
  expect(about).toBe('GW-200');
  expect(wish).toMatchObject(wishes[id] ?? {});
  expect(Object.keys(wish)).toEqual(Object.keys(wishes[id] ?? {}));
});
