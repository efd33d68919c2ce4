import type { Citation } from '#shared/service-api/conversations.ts';
import { asMarkdown, cite, languageOf } from '../answer-text.ts';
import type { RatedPassage, Section } from '../ranking.ts';
import type { AnswerPart, Question } from '../types.ts';
import { type CentralPassage, choosePassagesOf, likeness, ratePassagesOf } from './central-passages.ts';

export interface WholeDocument {
  filename: string;
  sections: Section[];
}

const texts = {
  ko: {
    summary: '문서에서 가장 중요해 보이는 내용입니다.',
    comparison: '두 문서를 나란히 놓으면 이렇습니다.',
  },
  en: {
    summary: 'These passages say most of what is in there:',
    comparison: 'Side by side, the two documents say:',
  },
};

/** So many passages stand for one document; of several each gets fewer. */
const PASSAGES = 5;
const PASSAGES_OF_SEVERAL = 3;
const PASSAGES_IN_SHORT = 2;

type Cited = Pick<RatedPassage, 'section' | 'passage'>;

/** Quotes the passages that best stand for each document. */
export function* writeSummary(
  question: Question,
  documents: readonly WholeDocument[],
): Generator<AnswerPart> {
  const usual = documents.length === 1 ? PASSAGES : PASSAGES_OF_SEVERAL;
  const count = question.wishes?.length === 'short' ? PASSAGES_IN_SHORT : usual;
  const chosen = documents.map(({ filename, sections }) => ({
    filename,
    passages: choosePassagesOf(sections, count),
  }));
  const { citations, quote } = numbered(chosen.flatMap(({ passages }) => passages));
  yield { type: 'citations', citations };
  const parts = chosen.flatMap(({ filename, passages }) => [
    ...(documents.length > 1 ? [`**${asMarkdown(filename)}**`] : []),
    ...passages.map((passage) => `> ${quote(passage)}`),
  ]);
  yield { type: 'text', text: [texts[languageOf(question)].summary, ...parts].join('\n\n') };
}

/** Less alike passages are about different things. */
const MIN_LIKENESS = 0.2;
const COMPARED = 40;

/** Puts what two documents say about the same things side by side, or the rows that were found for a question. */
export function* writeComparison(
  question: Question,
  [first, second]: readonly [WholeDocument, WholeDocument],
  found?: readonly [Cited, Cited],
): Generator<AnswerPart> {
  const rows = found ? [found] : pairPassages(first.sections, second.sections);
  const { citations, quote } = numbered(rows.flat());
  yield { type: 'citations', citations };
  const table = [
    [first.filename, second.filename].map(asMarkdown),
    ['---', '---'],
    ...rows.map((row) => row.map(quote)),
  ];
  const lines = table.map((cells) => `| ${cells.join(' | ')} |`);
  yield { type: 'text', text: `${texts[languageOf(question)].comparison}\n\n${lines.join('\n')}` };
}

/** Those that share most words; where the documents have little in common, what each says first of all. */
function pairPassages(first: readonly Section[], second: readonly Section[]): [Cited, Cited][] {
  const [ours, theirs] = [first, second].map((sections) => ratePassagesOf(sections).slice(0, COMPARED)) as [
    CentralPassage[],
    CentralPassage[],
  ];
  const pairs = ours
    .flatMap((a) => theirs.map((b) => ({ a, b, like: likeness(a.terms, b.terms) })))
    .filter(({ like }) => like >= MIN_LIKENESS)
    .sort((x, y) => y.like * (y.a.worth + y.b.worth) - x.like * (x.a.worth + x.b.worth));
  const used = new Set<CentralPassage>();
  const chosen: [Cited, Cited][] = [];
  for (const { a, b } of pairs) {
    if (chosen.length === PASSAGES) break;
    if (used.has(a) || used.has(b)) continue;
    used.add(a).add(b);
    chosen.push([a, b]);
  }
  if (chosen.length > 1) return chosen;
  const [left, right] = [first, second].map((sections) => choosePassagesOf(sections, PASSAGES_OF_SEVERAL));
  return (left ?? []).flatMap((a, i) => (right?.[i] ? [[a, right[i]]] : []));
}

function numbered(passages: readonly Cited[]): { citations: Citation[]; quote(passage: Cited): string } {
  const citations = passages.flatMap(cite);
  return {
    citations,
    quote(passage) {
      const i = passages.indexOf(passage);
      return `${asMarkdown(passage.passage.text)} [${i + 1}](cite:${citations[i]?.ref_id})`;
    },
  };
}
