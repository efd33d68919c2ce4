import type { queriesOf } from '../../storage/database.ts';
import { type Choice, SURE } from '../choice.ts';
import { questionWords } from '../language/question-words.ts';
import { termsOf } from '../language/terms.ts';
import type { AnswerPart, Question } from '../types.ts';
import type { AskedOverview } from './asked-overview.ts';
import { type WholeDocument, writeComparison, writeSummary } from './write-overview.ts';

/** Of more documents than these only the first are summed up. */
const MAX_WHOLE = 5;

/** Stands between the names of documents that are to be compared. */
const between = /,| and | with | to |(?<=\S)(?:이랑|랑|하고|와|과) /;

interface Needs {
  sql: ReturnType<typeof queriesOf>;
  readDocument(id: number): WholeDocument;
  /** What a single document says about something. */
  findIn(documentId: number, about: string): Choice;
}

/** Sums up documents and compares them, out of the index whose scope is that of the question. */
export class Overviews {
  readonly #needs: Needs;

  constructor(needs: Needs) {
    this.#needs = needs;
  }

  /** Of the documents that the question names or was asked with; undefined where it is about something in them. */
  ofNamed(question: Question, { kind, about }: AskedOverview): Iterable<AnswerPart> | undefined {
    const parts = kind === 'comparison' ? about.split(between) : [about];
    const named = parts.flatMap((part) => this.#findByName(part) ?? []);
    if (named.length === parts.length) return this.#write(question, kind, named);
    if (about && !(question.namesDocuments && kind === 'comparison')) return undefined;
    const all: number[] = JSON.parse(question.documents);
    return question.namesDocuments || all.length === 1 ? this.#write(question, kind, all, about) : undefined;
  }

  /** Of all the documents that a question was asked with. */
  ofAll(question: Question, { kind }: AskedOverview): Iterable<AnswerPart> | undefined {
    return question.namesDocuments ? this.#write(question, kind, JSON.parse(question.documents)) : undefined;
  }

  /** The only document whose name has all the words. */
  #findByName(text: string): number | undefined {
    const terms = questionWords(text).flatMap((word) => termsOf(word.text));
    if (terms.length === 0) return undefined;
    const found = this.#needs.sql.all`
      select rowid as id from document_names
      where document_names match ${terms.map((term) => `"${term}"`).join(' AND ')}
        and rowid in (select document_id from scope) limit 2`;
    return found.length === 1 ? (found[0]?.id as number) : undefined;
  }

  #write(
    question: Question,
    kind: AskedOverview['kind'],
    ids: readonly number[],
    about = '',
  ): Iterable<AnswerPart> | undefined {
    const documents = ids.slice(0, MAX_WHOLE).map((id) => ({ id, ...this.#needs.readDocument(id) }));
    const filled = documents.filter(({ sections }) => sections.length > 0);
    const [first, second, ...others] = filled;
    if (!first) return undefined;
    if (kind !== 'comparison' || !second || others.length > 0) return writeSummary(question, filled);
    const [ours, theirs] = [first, second].map(({ id }) => {
      const { passages, told } = about ? this.#needs.findIn(id, about) : { passages: [], told: 0 };
      return told >= SURE ? passages[0] : undefined;
    });
    return writeComparison(question, [first, second], ours && theirs && [ours, theirs]);
  }
}
