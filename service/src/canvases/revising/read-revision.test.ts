import { expect, test } from 'vitest';
import { readRevision } from './read-revision.ts';

const bullets = { kind: 'list', style: 'bullets' };

test.each([
  ['금요일을 월요일로 바꿔 줘', { kind: 'replace', from: '금요일', to: '월요일' }],
  ["'30일 안'을 '14일 안'으로 고쳐주세요.", { kind: 'replace', from: '30일 안', to: '14일 안' }],
  ['을사 대신 두루미정밀로 써 줘', { kind: 'replace', from: '을사', to: '두루미정밀' }],
  ['이 문장을 "회의는 취소되었습니다"로 바꿔 줘', { kind: 'replace', to: '회의는 취소되었습니다' }],
  ['이 문단 지워 줘', { kind: 'delete' }],
  ['삭제해줘', { kind: 'delete' }],
  ["'원칙적으로'를 빼 줘", { kind: 'replace', from: '원칙적으로', to: '' }],
  ['더 짧게 줄여줘', { kind: 'shorten' }],
  ['두 문장으로 요약해 줘', { kind: 'shorten', sentences: 2 }],
  ['이걸 목록으로 바꿔 줘', bullets],
  ['번호 목록으로 만들어 줘', { kind: 'list', style: 'numbers' }],
  ['체크리스트로 바꿔줘', { kind: 'list', style: 'tasks' }],
  ['표로 정리해 줘', { kind: 'table' }],
  ['환불 규정도 추가해 줘', { kind: 'add', about: '환불 규정' }],
  ['보증금에 대해 문서에 있는 내용을 덧붙여 줘', { kind: 'add', about: '보증금' }],
  ["'준비할 것'이라는 제목을 달아 줘", { kind: 'heading', text: '준비할 것' }],
  ['제목을 회의 결과로 바꿔 줘', { kind: 'heading', text: '회의 결과' }],
  ['비용을 줄이면 이익이 늘어난다고 추가해 줘', { kind: 'write', text: '비용을 줄이면 이익이 늘어난다.' }],
  ['월요일은 휴관일이라고 추가해 줘', { kind: 'write', text: '월요일은 휴관일이다.' }],
  ['이 뒤에 반려동물은 금지라고 추가해 줘', { kind: 'write', text: '반려동물은 금지다.' }],
  ['Please add that entry is free for children.', { kind: 'write', text: 'Entry is free for children.' }],
  ['Replace Friday with Monday', { kind: 'replace', from: 'Friday', to: 'Monday' }],
  ['Please change "30 days" to "14 days".', { kind: 'replace', from: '30 days', to: '14 days' }],
  ['Replace Korean with English', { kind: 'replace', from: 'Korean', to: 'English' }],
  ['write customer instead of client', { kind: 'replace', from: 'client', to: 'customer' }],
  ['Change this to "The meeting is off."', { kind: 'replace', to: 'The meeting is off.' }],
  ['Delete this paragraph', { kind: 'delete' }],
  // "The last sentence" is taken as a wording in the text. It must not count as the whole place, which would be
  // deleted.
  ['take out the last sentence', { kind: 'replace', from: 'the last sentence', to: '' }],
  ['remove the word basically', { kind: 'replace', from: 'basically', to: '' }],
  ['Can you make it shorter?', { kind: 'shorten' }],
  ['Shorten this to one sentence', { kind: 'shorten', sentences: 1 }],
  ['Turn this into a bulleted list', bullets],
  ['make a numbered list of it', { kind: 'list', style: 'numbers' }],
  ['Convert it into a table', { kind: 'table' }],
  ['Add what the documents say about the deposit', { kind: 'add', about: 'the deposit' }],
  ['add the refund rules', { kind: 'add', about: 'the refund rules' }],
  ['Please include what the contract says about notice', { kind: 'add', about: 'notice' }],
  ['Add the heading "What to bring" above', { kind: 'heading', text: 'What to bring' }],
])('%s', (wish, revision) => expect(readRevision(wish)).toEqual(revision));

test.each([
  '더 공손하게 써 줘',
  '영어로 번역해 줘',
  '이 부분을 영어로 바꿔 줘',
  'Translate this into French',
  'Change this to English',
  'make it sound friendlier',
])('%s: not understood', (wish) => expect(readRevision(wish)).toBe('unknown'));

test.each([
  '요약하면?',
  '이게 무슨 뜻이야?',
  '이 날짜가 맞는지 알려 줘',
  'Is this still true?',
  'Who decided that?',
  // A change is named here, but nobody asks for it.
  '글을 짧게 줄이지 마',
  '금요일을 월요일로 바꾸지 마세요',
  '이 문단을 빼면 뜻이 달라지나',
  "Don't shorten it",
])('%s: asks for no change', (question) => expect(readRevision(question)).toBeUndefined());
