import { expect, test } from 'vitest';
import { subjectOf, withoutTags } from './tags.ts';

test.each([
  ['Reference document: @Shop lease.docx\n\nWrite a notice about the rent', 'Write a notice about the rent'],
  ['기준 문서: @사무실 임대차 계약서.docx\n대상 문서: @새 계약서.pdf\n\n', '사무실 임대차 계약서, 새 계약서'],
  ['How much is the rent in @lease.pdf?', 'How much is the rent in ?'],
  ['Mail ann@example.com the rent', 'Mail ann@example.com the rent'],
])('%j is about "%s"', (content, subject) => expect(subjectOf(content)).toBe(subject));

test('a label stays where something is written behind it', () => {
  expect(withoutTags('To: Ann\nDocument: @lease.pdf\nWhat is the rent?')).toBe('To: Ann\nWhat is the rent?');
});
