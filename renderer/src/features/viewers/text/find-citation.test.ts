import { expect, test } from 'vitest';
import { findCitationByteRange } from './find-citation.ts';

const document = '\ufeff앞 글\n가\n\n나 끝. aaa 😀 b';

test.each([
  ['가 나', '가\n\n나'],
  ['  끝.a aa😀', '끝. aaa 😀'],
  ['aa', undefined],
  ['없음', undefined],
  [' \n', undefined],
])('finds %j where it stands once', (citation, found) => {
  const bytes = new TextEncoder().encode(document);
  const texts = findCitationByteRange(document, citation).map(({ start_byte, end_byte }) =>
    new TextDecoder().decode(bytes.slice(start_byte, end_byte)),
  );
  expect(texts).toEqual(found === undefined ? [] : [found]);
});
