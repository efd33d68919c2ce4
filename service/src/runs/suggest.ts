import type { LanguageCode } from '#shared/i18n/language.ts';
import type { Citation } from '#shared/service-api/conversations.ts';
import { languageOf } from '../answers/answer-text.ts';
import { askedOverview } from '../answers/overview/asked-overview.ts';

const texts: Record<LanguageCode, (name: string) => string> = {
  ko: (name) => `${name} 요약해 줘`,
  en: (name) => `Summarise ${name}`,
};

interface Answered {
  /** What was asked in the conversation, the latest last. */
  questions: readonly string[];
  citations: readonly Citation[];
  language: LanguageCode;
}

/** What people may ask next: the gist of the one document that an answer cites, unless they have asked for it. */
export function suggestNext({ questions, citations, language }: Answered): string | undefined {
  const [first] = citations;
  const isOne = citations.every(({ document_id }) => document_id === first?.document_id);
  const question = questions.at(-1) ?? '';
  if (!first?.filename || !isOne || askedOverview(question)) return undefined;
  const suggestion = texts[languageOf({ question, language })](first.filename.replace(/\.\w+$/, ''));
  return questions.includes(suggestion) ? undefined : suggestion;
}
