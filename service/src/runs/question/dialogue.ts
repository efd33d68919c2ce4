import type { Message } from '#shared/service-api/conversations.ts';
import { questionWords } from '../../answers/language/question-words.ts';
import { askedOverview, asksFact } from '../../answers/overview/asked-overview.ts';

/** What the user said to a question of the agent's belongs to what was asked before it. */
export interface Dialogue {
  /** The question, with the replies that make it clear. */
  question: string;
  replies: string[];
}

export function readDialogue(earlier: readonly Message[], content: string): Dialogue {
  const said = [content];
  for (let i = earlier.length - 1; earlier[i]?.ask_user && earlier[i - 1]?.role === 'user'; i -= 2) {
    said.unshift(earlier[i - 1]?.content ?? '');
  }
  const [question = '', ...replies] = said;
  return { question, replies };
}

/** So many replies can be taken in at a glance. */
const MAX_OPTIONS = 5;
/** A longer question says more than which document it is about. */
const MAX_WORDS = 3;

/** Says what to do with a document, not which. */
const showing = /(보여|읽어|열어|정리)\S*/g;

export interface UnclearQuestion {
  reason: 'vague' | 'severalDocuments';
  options: string[];
}

/**
 * A question that says nothing but a name that several documents share, or nothing at all, which only the first of
 * a conversation can't make up for.
 */
export async function findUnclear(
  question: string,
  isFirst: boolean,
  findNames: (words: string[], limit: number) => Promise<string[]>,
): Promise<UnclearQuestion | undefined> {
  // "Summarise this document" names none.
  const isWhole = askedOverview(question)?.about === '';
  const words = isWhole ? [] : questionWords(question.replace(showing, '')).map(({ text }) => text);
  if (words.length > MAX_WORDS || (words.length === 0 && !isFirst)) return undefined;
  // What is asked about the thing of that name can stand in any document.
  if (words.length > 0 && asksFact.test(question)) return undefined;
  const options = await findNames(words, MAX_OPTIONS);
  if (options.length < 2) return undefined;
  return { reason: words.length === 0 ? 'vague' : 'severalDocuments', options };
}
