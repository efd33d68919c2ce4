import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { isUnsure } from '#service/answers/answer-text.ts';
import { askQuestion, askWithTools } from '#service/testing/ask-question.ts';
import { readSampleFiles } from '#service/testing/sample-files.ts';
import { startServiceProcess } from '#service/testing/start-service-process.ts';
import { TestClient } from '#service/testing/test-client.ts';
import { addDocuments, createProject } from '#service/testing/test-documents.ts';

/**
 * How often the first citation of an answer is the passage that answers the question (`right`), how often one of
 * them is (`told`), how many there are beside it that don't (`beside`), and how often the answer says that it is not
 * sure (`unsure`), and how often it is wrong and doesn't (`wrong`), which is the worst. A question that needs two
 * passages wants both; one that no document answers wants to hear that.
 *
 * The questions stand in two files for each folder of documents:
 *
 * - `questions.json` may be looked at, and the answers are made better by them. Those that went wrong are shown.
 * - `unseen-questions.json` only counts: nobody reads these while working on answers, and no mistake of theirs is
 *   shown. Only they tell how well new questions are answered.
 *
 * Of the groups, `everyday` questions are put as most people put them. The project promises to answer 9 in 10 of them in
 * each language, so only they decide whether the bench passes. `hard` ones have typos, wrong words, or need knowledge of
 * the world. `fresh` ones are about documents of other kinds than the samples, `papers` about bills, price lists and
 * tables, where the answer stands among others that look alike. `public` ones are about documents that strangers wrote;
 * their questions were written before anybody saw an answer.
 *
 * Of each document a summary is asked for, too: how many are `written`, and how much of what people ask about them is in
 * there (`told`).
 */

const EVERYDAY_LIMIT = 0.9;

interface Question {
  /** What was asked before, in this order. */
  after?: string[];
  question: string;
  group: string;
  /** A piece of each passage that answers it. */
  answers: { file: string; passage: string }[];
  /** What stands in no document, since it is calculated from the table in the file. */
  result?: string;
}

interface Quote {
  file: string | undefined;
  text: string;
}

interface Result extends Question {
  isUnseen: boolean;
  language: string;
  quotes: Quote[];
  isRight: boolean;
  isTold: boolean;
  isUnsure: boolean;
  /** It tells something else, and doesn't say that it may be beside the point. */
  isWrong: boolean;
  beside: number;
}

/** Folders of documents, and where the questions about them stand. */
const documents = [
  ['../service/samples/', './'],
  ['./fresh/', './fresh/'],
  ['./papers/', './papers/'],
  ['./public/', './public/'],
] as const;

interface Summary {
  language: string;
  isWritten: boolean;
  facts: number;
  told: number;
}

const service = await startServiceProcess();
try {
  const client = await TestClient.signedIn(service);
  const results: Result[] = [];
  const summaries: Summary[] = [];
  for (const [folder, questions] of documents) {
    const asked = await askAll(client, folder, questions);
    results.push(...asked.results);
    summaries.push(...asked.summaries);
  }

  for (const { after = [], question, quotes, isRight, isUnseen } of results) {
    if (isRight || isUnseen) continue;
    const said = quotes.map(({ file, text }) => `${file}: ${text.slice(0, 80)}`).join(' + ');
    console.log(`${[...after, question].join(' ... ')}\n    ${said || 'not told'}`);
  }
  const groups = tabulate(results, ({ language, group, isUnseen }) =>
    nameOf(isUnseen, `${language}, ${group}`),
  );
  tabulate(results, (result) => nameOf(result.isUnseen, `${result.language}, ${kindOf(result)}`));
  tabulateSummaries(summaries);
  if (groups.some(([, { right, limit = 0 }]) => right < limit)) process.exitCode = 1;
} finally {
  await service.stop();
}

function nameOf(isUnseen: boolean, name: string): string {
  return isUnseen ? `unseen: ${name}` : name;
}

function kindOf({ answers, after, result }: Question): string {
  if (result) return 'calculated';
  if (answers.length === 0) return 'in no document';
  if (answers.length > 1) return 'two things';
  return after ? 'follow-up' : 'one thing';
}

/** Prints how well the questions of each kind are answered. */
function tabulate(results: readonly Result[], kindOf: (result: Result) => string) {
  const rows = [...Map.groupBy(results, kindOf)].sort().map(([kind, asked]) => {
    const share = (count: (result: Result) => number | boolean) =>
      Math.round((asked.reduce((sum, result) => sum + Number(count(result)), 0) / asked.length) * 1000) /
      1000;
    const isLimited = asked.every(({ group, isUnseen }) => group === 'everyday' && !isUnseen);
    const row = {
      questions: asked.length,
      right: share(({ isRight }) => isRight),
      told: share(({ isTold }) => isTold),
      beside: share(({ beside }) => beside),
      unsure: share(({ isUnsure }) => isUnsure),
      wrong: share(({ isWrong }) => isWrong),
      ...(isLimited && { limit: EVERYDAY_LIMIT }),
    };
    return [kind, row] as const;
  });
  console.table(Object.fromEntries(rows));
  return rows;
}

function tabulateSummaries(summaries: readonly Summary[]): void {
  const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0);
  const rows = [...Map.groupBy(summaries, ({ language }) => language)].map(([language, of]) => {
    const told = sum(of.map((summary) => summary.told)) / sum(of.map(({ facts }) => facts));
    const written = of.filter(({ isWritten }) => isWritten).length;
    return [
      `summaries, ${language}`,
      { documents: of.length, written, told: Math.round(told * 1000) / 1000 },
    ];
  });
  console.table(Object.fromEntries(rows));
}

/** Asks the questions, and for the summaries, in a project that has all documents of a folder. */
async function askAll(
  client: TestClient,
  folder: string,
  questionFolder: string,
): Promise<{ results: Result[]; summaries: Summary[] }> {
  const projectId = await createProject(client);
  const files = readSampleFiles(fileURLToPath(new URL(folder, import.meta.url)));
  const documents = await addDocuments(client, projectId, files);
  const paths = new Map(
    files.map(({ path, content }) => [createHash('md5').update(content).digest('hex'), path]),
  );
  const names = new Map(documents.map(({ document_id, md5_hash }) => [document_id, paths.get(md5_hash)]));

  const results: Result[] = [];
  for (const isUnseen of [false, true]) {
    const name = `${questionFolder}${isUnseen ? 'unseen-' : ''}questions.json`;
    const questions: Question[] = JSON.parse(readFileSync(new URL(name, import.meta.url), 'utf8'));
    for (const question of questions) {
      const asked = [...(question.after ?? []), question.question];
      const { message } = await askQuestion(client, projectId, ...asked);
      const quotes = (message.search_results ?? []).map(({ ref_id, document_id, highlight_quotes }) => ({
        file: names.get(document_id),
        text: [...highlight_quotes, saidWith(ref_id, message.content)].join(' '),
      }));
      const isSaidUnsure = isUnsure(message.content);
      const isTold = tellsAll(question, quotes, message.content);
      results.push({
        ...question,
        isUnseen,
        language: /\p{Script=Hangul}/u.test(question.question) ? 'Korean' : 'English',
        quotes,
        isRight: isTold && isFirst(question, quotes),
        isTold,
        isUnsure: isSaidUnsure,
        isWrong: !isTold && !isSaidUnsure && quotes.length > 0,
        beside: quotes.filter((quote) => !question.answers.some((answer) => tells(quote, answer))).length,
      });
    }
  }

  const summaries: Summary[] = [];
  for (const [id, file = ''] of names) {
    const facts = results.flatMap(({ answers, result }) =>
      result ? [] : answers.filter((answer) => answer.file === file),
    );
    if (facts.length === 0) continue;
    const language = facts.some(({ passage }) => /\p{Script=Hangul}/u.test(passage)) ? 'Korean' : 'English';
    const content = language === 'Korean' ? '이 문서 요약해 줘' : 'Summarise this';
    const conversation = (await client.post('/core/conversations', { project_id: projectId })).body.id;
    const question = { content, client_tools: {}, files: [id] };
    const { message } = await askWithTools(client, conversation, question, () => undefined);
    const quotes = (message.search_results ?? []).map((citation) => ({
      file: names.get(citation.document_id),
      text: citation.highlight_quotes.join(' '),
    }));
    const told = facts.filter((fact) => quotes.some((quote) => tells(quote, fact))).length;
    summaries.push({ language, isWritten: quotes.length > 0, facts: facts.length, told });
  }
  return { results, summaries };
}

/** What the answer says before a reference: the value of a form's field is told, but only its name can be marked. */
function saidWith(id: string, content: string): string {
  const said = content.split('\n\n').find((paragraph) => paragraph.includes(`(cite:${id})`)) ?? '';
  return said.replace(/\(cite:[^)]*\)/g, '');
}

function tellsAll({ answers, result = '' }: Question, quotes: readonly Quote[], content: string): boolean {
  if (answers.length === 0) return quotes.length === 0 || isUnsure(content);
  // What is calculated is said before the cells are quoted that it comes from.
  const said = result ? (content.split('\n\n')[0] ?? '') : '';
  return (
    squeeze(said).includes(squeeze(result)) &&
    answers.every((answer) => quotes.some((quote) => tells(quote, answer)))
  );
}

function isFirst({ answers }: Question, [first]: readonly Quote[]): boolean {
  return !first || answers.length === 0 || answers.some((answer) => tells(first, answer));
}

function tells({ file, text }: Quote, answer: Question['answers'][number]): boolean {
  return file === answer.file && squeeze(text).includes(squeeze(answer.passage));
}

/** Where lines broke in the document does not matter, nor how thousands are set apart. */
function squeeze(text: string): string {
  return text.replace(/\s|(?<=\d),(?=\d{3})/g, '');
}
