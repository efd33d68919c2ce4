import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { readPlainText } from '../processing/readers/plain-text.ts';
import { inTransaction } from '../storage/database.ts';
import { writeAnswer } from './answer-text.ts';
import { choosePassages } from './choice.ts';
import { isFollowUp } from './language/follow-up.ts';
import { type RatedPassage, ratePassages, type Section } from './ranking.ts';
import type { SearchEntry } from './search-entry.ts';
import { splitIntoSections } from './sections.ts';
import type { AnswerIndex, Question } from './types.ts';
import { findWantedWords, type Vocabulary, type WantedWord } from './wanted-words.ts';

const schema = `
  pragma journal_mode = wal;
  create table if not exists documents (id integer primary key, title text not null) strict;
  create table if not exists sections (
    id integer primary key,
    document_id integer not null,
    passages text not null
  ) strict;
  create index if not exists sections_by_document on sections (document_id);
  create virtual table if not exists section_terms using fts5 (
    own, around, content = '', contentless_delete = 1, tokenize = 'ascii'
  );
  create virtual table if not exists document_terms using fts5 (
    terms, content = '', contentless_delete = 1, detail = none, tokenize = 'ascii'
  );
  create virtual table if not exists term_counts using fts5vocab (document_terms, row);`;

/** So many sections are looked at closely. */
const CANDIDATES = 100;

/** What comes along with a question may be a whole page; its beginning tells what it is about. */
const MAX_CONTEXT = 300;
/** What a question is about counts less than what it says itself. */
const SUBJECT_WEIGHT = 0.7;

export function openAnswerIndex(folder: string): AnswerIndex {
  const database = new DatabaseSync(join(folder, 'search.db'), { timeout: 60_000 });
  database.exec(schema);
  const sql = database.createTagStore();
  const search = database.prepare(`
    with hits as materialized (
      select sections.id, bm25(section_terms, 1.0, 0.5) as distance
      from section_terms join sections on sections.id = section_terms.rowid
      where section_terms match ? and document_id in (select value from json_each(?))
      order by distance limit ${CANDIDATES}
    )
    select sections.id, document_id as documentId, title, passages
    from hits join sections using (id) join documents on documents.id = document_id order by distance`);

  const vocabulary: Vocabulary = {
    get documentCount() {
      return sql.get`select count(*) as count from documents`?.count as number;
    },
    count: (term) => (sql.get`select doc from term_counts where term = ${term}`?.doc as number) ?? 0,
    startingWith: (letters) =>
      sql.all`select term from term_counts where term >= ${letters} and term < ${`${letters}\uffff`}`.map(
        ({ term }) => term as string,
      ),
  };

  function findSections(wanted: readonly WantedWord[], documentIds: readonly number[]): Section[] {
    const terms = new Set(wanted.flatMap(({ forms }) => forms.flatMap((form) => form.terms)));
    if (terms.size === 0) return [];
    const query = [...terms].map((term) => `"${term}"`).join(' OR ');
    const rows = search.all(query, JSON.stringify(documentIds));
    return rows.map((row) => ({ ...row, passages: JSON.parse(row.passages as string) }) as Section);
  }

  function find(
    text: string,
    documentIds: readonly number[],
    { subject = '', inOtherLanguage = false } = {},
  ): RatedPassage[] {
    const wanted = [
      ...findWantedWords(text, vocabulary, inOtherLanguage),
      ...findWantedWords(subject, vocabulary, inOtherLanguage).map((word) => ({
        ...word,
        weight: SUBJECT_WEIGHT * word.weight,
      })),
    ];
    const rated = ratePassages(text, wanted, findSections(wanted, documentIds));
    return choosePassages(text, wanted, rated);
  }

  function findBeginning(documentIds: readonly number[]): RatedPassage[] {
    const [row] = sql.all`
      select sections.id, document_id as documentId, title, passages
      from sections join documents on documents.id = document_id
      where document_id in (select value from json_each(${JSON.stringify(documentIds)}))
      order by sections.id limit 1`;
    if (!row) return [];
    const section = { ...row, passages: JSON.parse(row.passages as string) } as Section;
    const passage = section.passages.find(({ isHeading }) => !isHeading) ?? section.passages[0];
    return passage ? [{ section, passage, met: [], hasWords: true, couldAnswer: true }] : [];
  }

  /** What came along may hold the answer itself, such as the picture of a receipt. */
  function findInContext({ question, context }: Question): RatedPassage[] {
    const wanted = findWantedWords(question, vocabulary, false);
    const sections = splitIntoSections(readPlainText(context));
    const rated = sections.map((passages) => ({ id: 0, documentId: undefined, title: '', passages }));
    return choosePassages(question, wanted, ratePassages(question, wanted, rated));
  }

  function addSection(
    documentId: number,
    { passages, ownTerms, termsAround }: SearchEntry['sections'][number],
  ) {
    const { lastInsertRowid } = sql.run`
      insert into sections (document_id, passages) values (${documentId}, ${passages})`;
    sql.run`
      insert into section_terms (rowid, own, around) values (${lastInsertRowid}, ${ownTerms}, ${termsAround})`;
  }

  function forget(documentId: number): void {
    sql.run`delete from section_terms where rowid in (select id from sections where document_id = ${documentId})`;
    sql.run`delete from sections where document_id = ${documentId}`;
    sql.run`delete from document_terms where rowid = ${documentId}`;
  }

  return {
    add(documentId, { title, terms, sections }) {
      inTransaction(database, () => {
        forget(documentId);
        sql.run`insert or replace into documents (id, title) values (${documentId}, ${title})`;
        sql.run`insert into document_terms (rowid, terms) values (${documentId}, ${terms})`;
        for (const section of sections) addSection(documentId, section);
      });
    },

    answer(question) {
      const { question: text, context, earlierQuestion, documentIds } = question;
      const subject = context.slice(0, MAX_CONTEXT) || (isFollowUp(text) ? earlierQuestion : '');
      // Each is tried when those before it find nothing.
      const attempts = [{ subject }, {}, { inOtherLanguage: true }, { subject: earlierQuestion }];
      let found: RatedPassage[] = [];
      for (const attempt of attempts) {
        if (found.length === 0) found = find(text, documentIds, attempt);
      }
      if (found.length === 0 && question.namesDocuments) found = findBeginning(documentIds);
      return writeAnswer(question, found.length > 0 || !context ? found : findInContext(question));
    },

    close: () => database.close(),
  };
}
