import { expect, test } from 'vitest';
import type { StoredArtifact } from './artifact-store.ts';
import { askedFile } from './asked-file.ts';

const latest = { format: 'docx', filename: 'Rules.docx' } as StoredArtifact;

test.each([
  ['부품 단가표를 엑셀로 만들어 줘', 'xlsx', '부품 단가표를'],
  ['수리 부품 단가표를 만들어 줘', 'csv', '수리 부품 단가표를'],
  ['가격표를 표로 정리해서 엑셀 파일로 저장해줘', 'xlsx', '가격표를'],
  ['분기 실적을 그래프로 보여줘', 'png', '분기 실적을'],
  ['출장비 규정을 워드 문서로 정리해 줘', 'docx', '출장비 규정을'],
  ['분기 실적을 발표 자료로 만들어 줘', 'pptx', '분기 실적을'],
  ['Make slides about the market plan', 'pptx', /the market plan/],
  ['Make a report about the presentation', 'docx', /presentation/],
  ['Put the spare part prices into a table', 'csv', /^the spare part prices/],
  ['Can you make a report about the launch meeting?', 'docx', /launch meeting/],
  ['Export the price list as a PDF.', 'pdf', /price list/],
])('%s: a %s', (question, format, about) => {
  expect(askedFile(question)).toEqual({ format, about: expect.stringMatching(about), earlier: undefined });
});

test.each([
  '월세가 얼마야?',
  '가격표.xlsx에서 필터 가격을 알려 줘',
  'How soon must we report a loss?',
  '계약서 요약해 줘',
])('%s: no file', (question) => expect(askedFile(question, latest)).toBeUndefined());

test('what was made before is put into another form or added to', () => {
  expect(askedFile('그걸 PDF로 저장해 줘', latest)).toEqual({ format: 'pdf', about: '', earlier: latest });
  expect(askedFile('휴가 규정도 추가해 줘', latest)).toEqual({
    format: 'docx',
    about: '휴가 규정도',
    earlier: latest,
  });
  expect(askedFile('휴가 규정도 추가해 줘')).toBeUndefined();
});
