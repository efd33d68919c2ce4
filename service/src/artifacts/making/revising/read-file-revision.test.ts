import { expect, test } from 'vitest';
import { type FileRevision, readFileRevision } from './read-file-revision.ts';

const row = (...cells: string[]): FileRevision => ({ kind: 'addRow', cells, isTotal: false });
const set = (to: string, from?: string): FileRevision => ({ kind: 'replace', to, ...(from && { from }) });
const times = (factor: number): FileRevision => ({ kind: 'calculate', factor, summand: 0 });

test.each<[string, FileRevision | 'unknown' | undefined]>([
  ['8700을 9000으로 바꿔 줘', set('9000', '8700')],
  ['9,000원으로 바꿔 줘', set('9,000원')],
  ["이 값을 '품절'로 바꿔 줘", set('품절')],
  ['Change the value to 9000', set('9000')],
  ['9,000', set('9,000')],
  ['이거 12,000원으로 올려 줘', set('12,000원')],
  ['change to 500', set('500')],
  ['Set all to zero', set('0')],
  ['두 배로 해 줘', times(2)],
  ['Halve these', times(0.5)],
  ['Add 100 to each', { kind: 'calculate', factor: 1, summand: 100 }],
  ['합계를 추가해 줘', { kind: 'addRow', cells: ['합계'], isTotal: true }],
  ['모두 0으로 만들어 줘', set('0')],
  ['make it 9000', set('9000')],
  ['이 부분을 영어로 바꿔 줘', 'unknown'],
  ['Change this to English', 'unknown'],
  ['새 행을 추가해 줘: 나사, 1,200', row('나사', '1,200')],
  ['나사,300을 새 행으로 추가해 줘', row('나사', '300')],
  ['아래에 행 하나 추가해 줘', row()],
  ['Add a row with Screw, 300', row('Screw', '300')],
  ['Add Screw, 300 as a new row', row('Screw', '300')],
  ['합계 행을 추가해 줘', { kind: 'addRow', cells: ['합계'], isTotal: true }],
  ['Add a total row', { kind: 'addRow', cells: ['total'], isTotal: true }],
  ['이 행을 지워 줘', { kind: 'deleteRows' }],
  ['Delete these rows', { kind: 'deleteRows' }],
  ['이 문장을 지워 줘', { kind: 'delete' }],
  ['이 칸을 비워 줘', { kind: 'delete' }],
  ['출장 여행을 추가해 줘', { kind: 'add', about: '출장 여행' }],
  ['단가를 10% 올려 줘', times(1.1)],
  ['Reduce these prices by 10%', times(0.9)],
  ['500원 깎아 줘', { kind: 'calculate', factor: 1, summand: -500 }],
  ['여기에 "품절"이라고 써 줘', set('품절')],
  ['두 문장으로 줄여 줘', { kind: 'shorten', sentences: 2 }],
  ['왜 이 값이 높아?', undefined],
])('%s', (request, revision) => expect(readFileRevision(request, true)).toEqual(revision));

test.each<[string, FileRevision | 'unknown' | undefined]>([
  ["'환불은 없다'로 바꿔 줘", set('환불은 없다')],
  ['가격을 9,000원으로 바꿔 줘', set('9,000원', '가격')],
  ['9,000원으로 바꿔 줘', 'unknown'],
])('in a text, %s', (request, revision) => expect(readFileRevision(request, false)).toEqual(revision));

test.each([
  '이 행을 지우지 마',
  '이 행을 빼면 합계가 얼마야',
  '5로 바꾸면 어떻게 돼?',
  '10% 올리면?',
  '3월은?',
  '3월은',
  'Delete this row?',
])('%s: the file stays as it is', (request) => expect(readFileRevision(request, true)).toBeUndefined());
