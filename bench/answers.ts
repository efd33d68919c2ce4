import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { askQuestion } from '#service/testing/ask-question.ts';
import { readSampleFiles } from '#service/testing/sample-files.ts';
import { startServiceProcess } from '#service/testing/start-service-process.ts';
import { TestClient } from '#service/testing/test-client.ts';
import { addDocuments, createProject } from '#service/testing/test-documents.ts';

/**
 * How often the first citation of an answer is the passage that answers the question. A question that needs
 * two passages wants both; one that no document answers wants none.
 *
 * - `everyday` questions are put as most people put them. The project promises to answer 9 in 10 of them in each
 *   language, so only they decide whether the bench passes.
 * - `hard` ones have typos, wrong words, or need knowledge of the world. They show what is still out of reach.
 * - `unseen` ones are like the hard ones, but the service was never tuned for them, as it was for the others. Only
 *   they tell how well it does with new questions. Their mistakes are not shown, so that they stay unseen.
 */

const EVERYDAY_LIMIT = 0.9;

interface Question {
  question: string;
  group: 'everyday' | 'hard' | 'unseen';
  /** A piece of each passage that answers it. */
  answers: { file: string; passage: string }[];
}

interface Quote {
  file: string | undefined;
  text: string;
}

const questions: Question[] = JSON.parse(readFileSync(new URL('./questions.json', import.meta.url), 'utf8'));
const service = await startServiceProcess();
try {
  const client = await TestClient.signedIn(service);
  const projectId = await createProject(client);
  const files = readSampleFiles();
  const documents = await addDocuments(client, projectId, files);
  const paths = new Map(
    files.map(({ path, content }) => [createHash('md5').update(content).digest('hex'), path]),
  );
  const names = new Map(documents.map(({ document_id, md5_hash }) => [document_id, paths.get(md5_hash)]));

  const results = [];
  for (const question of questions) {
    const { message } = await askQuestion(client, projectId, question.question);
    const quotes = (message.search_results ?? []).map(({ document_id, highlight_quotes }) => ({
      file: names.get(document_id),
      text: highlight_quotes.join(' '),
    }));
    const language = /\p{Script=Hangul}/u.test(question.question) ? 'Korean' : 'English';
    results.push({
      ...question,
      kind: `${language}, ${question.group}`,
      quotes,
      isRight: isRight(question, quotes),
    });
  }

  for (const { question, group, quotes, isRight } of results) {
    if (isRight || group === 'unseen') continue;
    const said = quotes.map(({ file, text }) => `${file}: ${text.slice(0, 80)}`).join(' + ');
    console.log(`${question}\n    ${said || 'not told'}`);
  }
  const rows = [...Map.groupBy(results, ({ kind }) => kind)].map(([kind, asked]) => {
    const right = asked.filter((result) => result.isRight).length;
    const limit = asked[0]?.group === 'everyday' ? { limit: EVERYDAY_LIMIT } : {};
    return [kind, { questions: asked.length, right, share: round(right / asked.length), ...limit }] as const;
  });
  console.table(Object.fromEntries(rows));
  if (rows.some(([, { share, limit = 0 }]) => share < limit)) process.exitCode = 1;
} finally {
  await service.stop();
}

function isRight({ answers }: Question, quotes: readonly Quote[]): boolean {
  const [first] = quotes;
  if (!first || answers.length === 0) return !first && answers.length === 0;
  return (
    answers.some((answer) => tells(first, answer)) &&
    answers.every((answer) => quotes.some((quote) => tells(quote, answer)))
  );
}

/** Where lines broke in the document does not matter. */
function tells({ file, text }: Quote, answer: Question['answers'][number]): boolean {
  return file === answer.file && text.replace(/\s/g, '').includes(answer.passage.replace(/\s/g, ''));
}

function round(share: number): number {
  return Math.round(share * 1000) / 1000;
}
