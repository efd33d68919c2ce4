import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { askQuestion } from '#service/testing/ask-question.ts';
import { readSampleFiles } from '#service/testing/sample-files.ts';
import { startServiceProcess } from '#service/testing/start-service-process.ts';
import { TestClient } from '#service/testing/test-client.ts';
import { addDocuments, createProject } from '#service/testing/test-documents.ts';

/**
 * How often the first citation of an answer is the passage that answers the question (`right`), how often one of
 * them is (`told`), and how many there are beside it that don't (`beside`). A question that needs two passages wants both; one that no document answers wants none.
 *
 * - `everyday` questions are put as most people put them. The project promises to answer 9 in 10 of them in each
 *   language, so only they decide whether the bench passes.
 * - `hard` ones have typos, wrong words, or need knowledge of the world. They show what is still out of reach.
 * - `fresh` ones are asked about documents of other kinds than the samples, those of `papers` about bills, price lists
 *   and tables, where the answer stands among others that look alike. A `follow-up` goes on from earlier questions.
 * - For the `unseen` ones the service was never tuned, as it was for the others. Only they tell how well it does
 *   with new questions. Their mistakes are not shown, so that they stay unseen.
 */

const EVERYDAY_LIMIT = 0.9;

interface Question {
  /** What was asked before, in this order. */
  after?: string[];
  question: string;
  group: string;
  /** A piece of each passage that answers it. */
  answers: { file: string; passage: string }[];
}

interface Quote {
  file: string | undefined;
  text: string;
}

interface Result extends Question {
  kind: string;
  quotes: Quote[];
  isRight: boolean;
  isTold: boolean;
  beside: number;
}

/** Folders of documents, and the questions about them. */
const documents = [
  ['../service/samples/', './questions.json'],
  ['./fresh/', './fresh/questions.json'],
  ['./papers/', './papers/questions.json'],
] as const;

const service = await startServiceProcess();
try {
  const client = await TestClient.signedIn(service);
  const results: Result[] = [];
  for (const [folder, questions] of documents) {
    results.push(...(await askAll(client, fileURLToPath(new URL(folder, import.meta.url)), questions)));
  }
  for (const { after = [], question, group, quotes, isRight } of results) {
    if (isRight || group.includes('unseen')) continue;
    const said = quotes.map(({ file, text }) => `${file}: ${text.slice(0, 80)}`).join(' + ');
    console.log(`${[...after, question].join(' ... ')}\n    ${said || 'not told'}`);
  }
  const rows = [...Map.groupBy(results, ({ kind }) => kind)].map(([kind, asked]) => {
    const right = asked.filter((result) => result.isRight).length;
    const limit = asked[0]?.group === 'everyday' ? { limit: EVERYDAY_LIMIT } : {};
    const told = asked.filter((result) => result.isTold).length;
    const beside = asked.reduce((sum, result) => sum + result.beside, 0);
    const share = (count: number) => round(count / asked.length);
    const row = { questions: asked.length, right: share(right), told: share(told), beside: share(beside) };
    return [kind, { ...row, ...limit }] as const;
  });
  console.table(Object.fromEntries(rows));
  if (rows.some(([, { right, limit = 0 }]) => right < limit)) process.exitCode = 1;
} finally {
  await service.stop();
}

/** Asks the questions in a project that has all documents of a folder. */
async function askAll(client: TestClient, folder: string, questionFile: string): Promise<Result[]> {
  const projectId = await createProject(client);
  const files = readSampleFiles(folder);
  const documents = await addDocuments(client, projectId, files);
  const paths = new Map(
    files.map(({ path, content }) => [createHash('md5').update(content).digest('hex'), path]),
  );
  const names = new Map(documents.map(({ document_id, md5_hash }) => [document_id, paths.get(md5_hash)]));

  const questions: Question[] = JSON.parse(readFileSync(new URL(questionFile, import.meta.url), 'utf8'));
  const results: Result[] = [];
  for (const question of questions) {
    const asked = [...(question.after ?? []), question.question];
    const { message } = await askQuestion(client, projectId, ...asked);
    const quotes = (message.search_results ?? []).map(({ document_id, highlight_quotes }) => ({
      file: names.get(document_id),
      text: highlight_quotes.join(' '),
    }));
    const language = /\p{Script=Hangul}/u.test(question.question) ? 'Korean' : 'English';
    results.push({
      ...question,
      kind: `${language}, ${question.group}`,
      quotes,
      isRight: isTold(question, quotes) && isFirst(question, quotes),
      isTold: isTold(question, quotes),
      beside: quotes.filter((quote) => !question.answers.some((answer) => tells(quote, answer))).length,
    });
  }
  return results;
}

function isTold({ answers }: Question, quotes: readonly Quote[]): boolean {
  if (answers.length === 0) return quotes.length === 0;
  return answers.every((answer) => quotes.some((quote) => tells(quote, answer)));
}

function isFirst({ answers }: Question, [first]: readonly Quote[]): boolean {
  return !first || answers.some((answer) => tells(first, answer));
}

/** Where lines broke in the document does not matter. */
function tells({ file, text }: Quote, answer: Question['answers'][number]): boolean {
  return file === answer.file && text.replace(/\s/g, '').includes(answer.passage.replace(/\s/g, ''));
}

function round(share: number): number {
  return Math.round(share * 1000) / 1000;
}
