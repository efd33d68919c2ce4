import { expect, test } from 'vitest';
import { type Wish, wishOf } from './wishes.ts';

const cases: [prompt: string, wish: Wish | undefined][] = [
  ['What is in this folder?', { kind: 'list' }],
  ['이 폴더에 뭐가 있어?', { kind: 'list' }],
  ['make a page that greets Mina', { kind: 'make', isPage: true, greets: 'Mina' }],
  ['미나에게 인사하는 페이지를 만들어 줘', { kind: 'make', isPage: true, greets: '미나' }],
  [
    'Create a file todo.txt that says "buy milk".',
    { kind: 'make', isPage: false, name: 'todo.txt', says: 'buy milk' },
  ],
  ['Make a page that says Opening soon.', { kind: 'make', isPage: true, says: 'Opening soon' }],
  [
    '회의.txt 파일을 만들어서 내일 세 시라고 써 줘',
    { kind: 'make', isPage: false, name: '회의.txt', says: '내일 세 시' },
  ],
  ['"곧 엽니다"라고 쓴 페이지 만들어 줘', { kind: 'make', isPage: true, says: '곧 엽니다' }],
  ['Replace Mina by Jun everywhere', { kind: 'replace', from: 'Mina', to: 'Jun' }],
  ['change "old name" to "new name" in all files.', { kind: 'replace', from: 'old name', to: 'new name' }],
  ['미나를 준으로 모두 바꿔 줘', { kind: 'replace', from: '미나', to: '준' }],
  ['run the tests and say what failed', { kind: 'test' }],
  ['테스트 돌려 보고 뭐가 실패했는지 알려 줘', { kind: 'test' }],
  ['undo that', { kind: 'undo' }],
  ['방금 한 거 되돌려 줘', { kind: 'undo' }],
  ['How is the weather?', undefined],
];

test.each(cases)('%s', (prompt, wish) => {
  expect(wishOf(prompt)).toEqual(wish);
});
