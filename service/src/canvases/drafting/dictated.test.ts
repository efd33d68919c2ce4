import { expect, test } from 'vitest';
import { dictatedStatement, orderedStatement } from './dictated.ts';

test.each([
  ['Add that entry is free for children', 'Entry is free for children.'],
  ['Mention here that dogs must be kept on a lead.', 'Dogs must be kept on a lead.'],
  ['Add "Bring your own cup!"', 'Bring your own cup!'],
  ['어린이는 입장이 무료라고 추가해 줘', '어린이는 입장이 무료다.'],
  ['월요일은 휴관일이라고 적어 주세요', '월요일은 휴관일이다.'],
  ['주차장은 밤 10시에 닫는다는 내용을 넣어 줘', '주차장은 밤 10시에 닫는다.'],
])('%s: %s', (order, statement) => expect(dictatedStatement(order)).toBe(statement));

test.each([
  'Add that clause about pets',
  'Add the refund rules',
  '환불 규정도 추가해 줘',
  '이 문장을 무료라고 써 줘',
])('%s: nothing is dictated', (order) => expect(dictatedStatement(order)).toBeUndefined());

test.each([
  ['a notice that the office is closed on Friday', 'The office is closed on Friday.'],
  ['a memo to all staff saying that we move in May', 'We move in May.'],
  ['금요일에 사무실을 닫는다는 안내문', '금요일에 사무실을 닫는다.'],
  ['회의가 3시로 바뀌었다고 알리는 공지', '회의가 3시로 바뀌었다.'],
  ['승강기가 11시에 멈춘다고 안내문', '승강기가 11시에 멈춘다.'],
  ['a memo: the lift stops at 11', 'The lift stops at 11.'],
  ['a letter that ends this agreement', undefined],
  ['a notice about the summer party', undefined],
  ['출장비 한도 안내문', undefined],
])('%s: %s', (order, statement) => expect(orderedStatement(order)).toBe(statement));
