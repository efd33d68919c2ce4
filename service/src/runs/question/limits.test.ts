import { expect, test } from 'vitest';
import { findLimit } from './limits.ts';

test.each([
  ['Can you translate this into Korean?', 'translate'],
  ['계약서를 영어로 번역해 줘', 'translate'],
  ['Rewrite the second paragraph in a friendlier tone', 'reword'],
  ['이 문단을 더 공손하게 다듬어 주세요', 'reword'],
  ['Review this contract', 'review'],
  ['빠진 내용, 모순, 위험한 조항을 찾아줘', 'review'],
  ['Draw me a picture of a whale', 'draw'],
  ['뭘 할 수 있어?', 'chat'],
  ['Who translated the manual?', undefined],
  ['번역 비용이 얼마야?', undefined],
  ['When is the next review?', undefined],
  ['검토 의견은 언제까지 내?', undefined],
  ['Make a table of the picture sizes', undefined],
  ['안녕 카페 영업시간 알려 줘', undefined],
])('%s: %s', (question, limit) => expect(findLimit(question)).toBe(limit));
