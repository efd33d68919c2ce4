import { expect, test } from 'vitest';
import { koreanStem } from './korean-stem.ts';

test.each([
  ['고치', '고친다 고쳐야 고치면 고쳐 고친 고칠 고쳤어 고치나요'],
  ['빼', '뺄 뺀 빼면 뺐어'],
  ['나가', '나가려면 나갈 나갔다 나갈때'],
  ['무거우', '무거운 무겁다 무거워'],
  ['보내', '보낸다 보냅니다 보내야'],
  ['물', '물을 물이 물에서'],
])('%s is what %s have in common', (stem, forms) => {
  const stems = forms.split(' ').map(koreanStem);
  expect(new Set(stems)).toEqual(new Set([stem]));
});
