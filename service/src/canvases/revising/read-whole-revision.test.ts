import { expect, test } from 'vitest';
import { readWholeRevision } from './read-whole-revision.ts';

const monday = { kind: 'replace', from: 'Friday', to: 'Monday' };

test.each([
  ['Replace Friday with Monday', monday],
  ['Replace Friday with Monday in the notice', monday],
  ['Make it a bit shorter', { kind: 'shorten' }],
  ['Add the refund rules', { kind: 'add', about: 'the refund rules' }],
  ['이 캔버스에서 금요일을 월요일로 바꿔 줘', { kind: 'replace', from: '금요일', to: '월요일' }],
  ['금요일을 월요일로 바꿔 줘', { kind: 'replace', from: '금요일', to: '월요일' }],
  ['좀 더 짧게 줄여 줘', { kind: 'shorten' }],
  ['캔버스에 환불 규정도 추가해 줘', { kind: 'add', about: '환불 규정' }],
  ['Delete this paragraph', 'unselected'],
  ['Take out the last sentence', 'unselected'],
  ['이 문단 지워 줘', 'unselected'],
  ['Summarize the contract', undefined],
  ['계약서 요약해 줘', undefined],
  ['Turn it into a table', undefined],
  ['Who moves on Friday?', undefined],
])('about a canvas: %s', (request, revision) => {
  expect(readWholeRevision(request, true)).toEqual(revision);
});

test.each([
  ['Replace Friday with Monday in the canvas', monday],
  ['캔버스를 짧게 줄여 줘', { kind: 'shorten' }],
  ['Turn the canvas into a table', 'unselected'],
  ['Replace Friday with Monday', undefined],
  ['Who signed the letter?', undefined],
])('about anything: %s', (request, revision) => {
  expect(readWholeRevision(request, false)).toEqual(revision);
});
