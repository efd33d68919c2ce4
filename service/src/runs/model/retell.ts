import type { ModelSettings } from '../../settings/model-settings.ts';
import type { AnswerNeeds } from '../answer-needs.ts';
import type { Said, Turn } from '../turn.ts';
import type { ModelTurn } from './model-turn.ts';
import { askModel } from './server/ask-model.ts';
import type { Prompt } from './server/types.ts';

/** Small models lose themselves in more. */
const MAX_LETTERS = 2000;
/** Low, since nothing is to be invented. */
const TEMPERATURE = 0.3;

/**
 * Has a model that can't call tools say in its own words what the rules have quoted from documents. Nobody could check it
 * without the quotes. What takes more than words is left to the rules.
 */
export async function* retell(
  needs: AnswerNeeds,
  turn: Turn,
  { name, context, language, rules }: ModelTurn,
  signal: AbortSignal,
): AsyncGenerator<Said> {
  const quotes: string[] = [];
  for await (const said of rules) {
    yield said;
    if (typeof said === 'string' || said.type === 'activity') continue;
    if (said.type !== 'citations') return yield* rules;
    quotes.push(...said.search_results.map(({ highlight_quotes }) => highlight_quotes.join(', ')));
  }
  if (quotes.length === 0) return;

  const { request, projectId } = turn;
  const search = { documents: needs.documents.readable(projectId, request.files), about: [request.content] };
  const { sections } = await needs.index.findSections(search, signal);
  const around = sections.flatMap(({ passages }) => passages.map(({ text }) => text));
  const text = [context, ...quotes, ...around].join('\n').trim().slice(0, MAX_LETTERS);
  const inLanguage = new Intl.DisplayNames('en', { type: 'language' }).of(language);
  const instructions = `Answer from this text, briefly, in ${inLanguage}. If it doesn't say, tell so.`;
  const wanted = turn.instructions && `\n\nThe user wants this of every answer: ${turn.instructions}`;
  const prompt: Prompt = [
    { role: 'system', content: `${instructions}${wanted}\n\n${text}` },
    { role: 'user', content: [{ type: 'text', text: request.content }] },
  ];
  yield '\n\n';
  const settings = needs.settings.model as ModelSettings;
  for await (const part of askModel(settings, name, { prompt, temperature: TEMPERATURE }, signal))
    if (part.type === 'text-delta') yield { type: 'delta', content: part.delta };
}
