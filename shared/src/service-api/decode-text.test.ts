import { createMultibyteEncoder } from '@exodus/bytes/multi-byte.js';
import { expect, test } from 'vitest';
import { decodeText } from './decode-text.ts';

const korean = createMultibyteEncoder('euc-kr');

test.each([
  // Letters that code page 949 adds to its older part, some with a plain letter for their second byte.
  [
    'Korean with rare syllables',
    korean('그렇게 됬다. 똠방각하, 펲시, 뷁'),
    '그렇게 됬다. 똠방각하, 펲시, 뷁',
  ],
  ['English with a Korean word', korean('Name,City\n1,제주\n'), 'Name,City\n1,제주\n'],
  // Read as Korean, these would be syllables: 뭩, 캜.
  [
    'English with curly quotes',
    Buffer.from('It\x92s kept at 5\xb0Celsius', 'latin1'),
    'It’s kept at 5°Celsius',
  ],
  ['Western letters', Buffer.from('caf\xe9, cr\xe9\xe9e, \xa35, \x80 7', 'latin1'), 'café, créée, £5, € 7'],
  ['UTF-8', Buffer.from('\ufeff됬다 é'), '\ufeff됬다 é'],
])('%s is decoded correctly', (_name, bytes, text) => {
  expect(decodeText(bytes)).toBe(text);
});

test.each([
  ['a program', Buffer.from('MZ\x90\0\x03\0\0\0\x04\0\0\0', 'latin1')],
  ['half of a Korean letter', korean('한국어').subarray(0, 5)],
])('%s is rejected', (_name, bytes) => {
  expect(() => decodeText(bytes)).toThrow();
});
