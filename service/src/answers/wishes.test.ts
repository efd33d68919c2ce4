import { expect, test } from 'vitest';
import { readWishes, type Wishes, wishesFor } from './wishes.ts';

test.each<[string, Wishes]>([
  ['I work in finance. Show amounts in thousands and answer briefly.', { length: 'short', unit: 1e3 }],
  [
    'I work in finance. Show amounts in hundred-million won and lead with a short conclusion.',
    { length: 'short', unit: 1e8 },
  ],
  ['재무팀에서 일합니다. 금액은 억 원 단위로, 결론을 먼저 짧게 써 주세요.', { length: 'short', unit: 1e8 }],
  ['금액은 백만 원 단위로 보여 주세요', { unit: 1e6 }],
  ['금액은 원 단위까지 정확하게', { unit: 1 }],
  ['항상 영어로 답해 주세요.', { language: 'en' }],
  ['Please always answer me in Korean, in detail.', { language: 'ko', length: 'full' }],
  ["Don't be too brief.", {}],
  ['Our contracts are in English, and we sell a million pumps. Be polite.', {}],
  ['', {}],
])('%s', (text, wishes) => {
  expect(readWishes(text)).toEqual({ ...wishes });
});

test('what a question asks for itself wins, and adds nothing', () => {
  const instructions = 'Answer briefly, in Korean.';
  expect(wishesFor('When does the lease end?', instructions)).toEqual({ length: 'short', language: 'ko' });
  const question = 'Answer in English and in detail, in thousands: what did we spend?';
  expect(wishesFor(question, instructions)).toEqual({ length: 'full', language: 'en' });
  expect(wishesFor(question, '')).toEqual({});
});
