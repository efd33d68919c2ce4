import { randomUUID } from 'node:crypto';
import type { LanguageCode } from '#shared/i18n/language.ts';
import type { Message } from '#shared/service-api/conversations.ts';
import { readPlaceInList } from '../../answers/language/place-in-list.ts';
import { wholeQuestion } from '../../answers/language/whole-question.ts';
import { askedOperation } from '../../answers/tables/operations.ts';
import type { AnswerPart } from '../../answers/types.ts';
import { listedRows } from '../../databases/answer/answer-text.ts';

/** What a question means that points at a list, such as "and the second of them?". */
export type Listed =
  /** That very thing, as it was told before. */
  | { kind: 'told'; parts: AnswerPart[] }
  /** More is asked of it, by its name. */
  | { kind: 'asked'; question: string }
  /** The second highest, say, where the documents have told the highest. */
  | { kind: 'ranked'; question: string; place: number };

const texts: Record<LanguageCode, (listed: number) => string> = {
  ko: (listed) => (listed > 0 ? `앞의 답에는 ${listed}개만 나와 있습니다.` : '앞의 답에는 목록이 없습니다.'),
  en: (listed) =>
    listed > 0 ? `The answer before shows only ${listed}.` : 'The answer before lists nothing.',
};

/** Undefined for a question that points at nothing. */
export function findListed(
  question: string,
  earlier: readonly Message[],
  language: LanguageCode,
): Listed | undefined {
  const pointed = readPlaceInList(question);
  const answered = pointed && findAnswer(earlier);
  if (!answered) return undefined;
  const { place, isBare } = pointed;
  const pick = <One>(all: readonly One[]) => (place === 0 ? all.at(-1) : all[place - 1]);

  const rows = listedRows(answered.answer.content);
  if (rows) {
    const row = pick(rows);
    if (row && !isBare) return { kind: 'asked', question: pointed.about(row.name) };
    const text = row?.text ?? texts[language](rows.length);
    return { kind: 'told', parts: [{ type: 'text', text }] };
  }
  const { operation } = askedOperation(answered.question) ?? {};
  if (place > 0 && (operation === 'most' || operation === 'least'))
    return { kind: 'ranked', question: answered.question, place };
  const quotes = quotedRows(answered.answer);
  const parts = quotes.length > 1 ? pick(quotes) : undefined;
  if (parts) return { kind: 'told', parts };
  // "Second" would only be looked for as a word.
  return isBare
    ? { kind: 'told', parts: [{ type: 'text', text: texts[language](quotes.length) }] }
    : undefined;
}

/** The latest answer to a question that did not itself point at a list, with all that was asked. */
function findAnswer(earlier: readonly Message[]): { question: string; answer: Message } | undefined {
  const asked = earlier.findLastIndex(({ role, content }) => role === 'user' && !readPlaceInList(content));
  const [{ content = '' } = {}, answer] = earlier.slice(asked);
  if (asked < 0 || answer?.role !== 'assistant') return undefined;
  const before = earlier.slice(0, asked).flatMap((one) => (one.role === 'user' ? one.content : []));
  return { question: wholeQuestion(content, before) ?? content, answer };
}

/** The rows of tables that an answer quotes, each of which has several cells. */
function quotedRows({ content, search_results = [] }: Message): AnswerPart[][] {
  return search_results.flatMap((citation): AnswerPart[][] => {
    const end = `(cite:${citation.ref_id})`;
    const quote = content.split('\n').find((line) => line.startsWith('> ') && line.endsWith(end));
    if (!quote || citation.highlight_quotes.length < 2) return [];
    // A conversation keeps the citations of all its answers apart.
    const ref_id = randomUUID();
    const text = quote.slice(0, -end.length).replace(/\[\d+\]$/, `[1](cite:${ref_id})`);
    return [
      [
        { type: 'citations', citations: [{ ...citation, ref_id }] },
        { type: 'text', text },
      ],
    ];
  });
}
