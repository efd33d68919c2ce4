// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { canvasSchema } from '../model/extensions.ts';
import { readDocument } from '../model/html.ts';
import { findAncestor } from './find-ancestor.ts';

/**
 * The paragraphs get no data-nid, so the cases have to be decided by the text of the lines and not
 * by block ids.
 */
const read = (...lines: string[]) =>
  readDocument(canvasSchema, lines.map((line) => `<p>${line}</p>`).join(''));

// Each row holds a base, a version, the text, and whether that version is expected. In the case of
// the same first word, the version adds “The” and “budget” but the text has only “The”: 2 < 2 * 1
// is false, so exactly half of the words is not enough.
test.each([
  [
    'a word elsewhere',
    ['Meet at noon.'],
    ['Meet at noon.', 'See you there.'],
    ['Meet on Friday at noon.', 'See you there.'],
    true,
  ],
  [
    'most of it rewritten',
    ['Hello.'],
    ['Hello.', 'Please bring samples.', 'See you there.'],
    ['Hello.', 'Bring samples.', 'See you there.'],
    true,
  ],
  ['a line that was only split', ['One. Two.'], ['One.', 'Two.'], ['Three.', 'Two.'], true],
  [
    'the same first word by chance',
    ['Read this.'],
    ['Read this. The budget'],
    ['Read this. The summary'],
    false,
  ],
  [
    'a common word in another place',
    ['One.', 'Two.'],
    ['the One.', 'Two.'],
    ['One.', 'Two. And the rest.'],
    false,
  ],
  ['words of which none is left', ['One.'], ['One. Mine.'], ['Three.'], false],
])('a text that others went on with is recognised: %s', (_case, base, version, text, isAncestor) => {
  const versions = [{ content: read(...version) }];
  // Since `toBe` compares identity, the very object passed in has to come back, not a copy of it.
  expect(findAncestor(read(...base), versions, read(...text))).toBe(isAncestor ? versions[0] : undefined);
});
