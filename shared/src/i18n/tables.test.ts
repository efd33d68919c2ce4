import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import agreedTexts from './agreed-texts.json' with { type: 'json' };
import { englishResources, koreanResources } from './resources.ts';

type Texts = ReadonlyMap<string, string>;

const english: Texts = new Map(textsOf(englishResources));
const korean: Texts = new Map(textsOf(koreanResources));

test('both languages have the same keys in the same order', () => {
  const englishNames = [...english.keys()].map((name) => name.replace(/_(one|other)$/, ''));
  expect([...new Set(englishNames)]).toEqual([...korean.keys()]);
});

test('both languages use the same placeholders', () => {
  const differing = [...english].filter(([name, text]) => {
    const koreanText = korean.get(name.replace(/_(one|other)$/, '')) ?? '';
    return placeholdersOf(text) !== placeholdersOf(koreanText);
  });
  expect(differing).toEqual([]);
});

test('no text is empty', () => {
  expect(emptyIn(korean)).toEqual([]);
  // English writes the day of a month without a word behind it.
  expect(emptyIn(english)).toEqual(['scheduledJobs:form.dayOfMonthSuffix']);
});

test('every text is in its own language', () => {
  const names = new Set([
    'Agent',
    'DB ID',
    'English',
    'Kelbrin',
    'Notion',
    'OpenSearch',
    'PDF',
    'PowerPoint',
    'Torvan Code',
  ]);
  const addressOrPattern = /^(https:|\*)\S*$/;
  const untranslated = [...korean].filter(
    ([, text]) =>
      /[a-z]{2}/i.test(text.replace(/{{.*?}}/g, '')) &&
      !/\p{Script=Hangul}/u.test(text) &&
      !names.has(text) &&
      !addressOrPattern.test(text),
  );
  expect(untranslated).toEqual([]);

  const koreanInEnglish = [...english].filter(([, text]) => /\p{Script=Hangul}/u.test(text));
  expect(koreanInEnglish).toEqual([['menu:korean', '한국어']]);
});

// The wording of these texts is agreed with people outside the code. Whoever changes one after agreeing
// on it anew puts the fingerprint that this test reports into the list.
test('the given texts are unchanged', () => {
  const fingerprints = Object.keys(agreedTexts).map((name) => [name, fingerprintOf(name)]);
  expect(Object.fromEntries(fingerprints)).toEqual(agreedTexts);
});

function* textsOf(node: object, parent = ''): Generator<[name: string, text: string]> {
  for (const [key, value] of Object.entries(node)) {
    const name = `${parent}${key}`;
    if (typeof value === 'string') yield [name, value];
    else yield* textsOf(value, parent === '' ? `${name}:` : `${name}.`);
  }
}

function placeholdersOf(text: string): string {
  return (text.match(/{{.*?}}/g) ?? []).sort().join();
}

function emptyIn(texts: Texts): string[] {
  return [...texts].filter(([, text]) => text === '').map(([name]) => name);
}

function fingerprintOf(name: string): string {
  const texts = `${english.get(name) ?? ''}\n\n${korean.get(name) ?? ''}`;
  return createHash('sha256').update(texts).digest('hex').slice(0, 8);
}
