import { expect, test } from 'vitest';
import { askedDraft } from './asked-draft.ts';

test.each([
  ['출장비 한도 안내문을 작성해 줘', '출장비 한도 안내문', /^출장비 한도$/],
  ['재택근무에 대한 공지 초안', '재택근무에 대한 공지', /^재택근무에 대한$/],
  [
    'Write a letter to the landlord about the deposit.',
    'Letter to the landlord about the deposit',
    /about the deposit/,
  ],
])('%s: "%s"', (question, title, about) => {
  expect(askedDraft(question)).toEqual({ title, about: expect.stringMatching(about) });
});

test.each(['출장비 한도를 엑셀로 작성해 줘', '월세가 얼마야?', 'where do i write if my purifier is broken'])(
  '%s: no draft',
  (question) => expect(askedDraft(question)).toBeUndefined(),
);
