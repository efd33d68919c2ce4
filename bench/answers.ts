import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { askQuestion } from '#service/testing/ask-question.ts';
import { readSampleFiles } from '#service/testing/sample-files.ts';
import { startTestService } from '#service/testing/start-service.ts';
import { TestClient } from '#service/testing/test-client.ts';
import { addDocuments, createProject } from '#service/testing/test-documents.ts';

/**
 * How often the first citation of an answer is the passage that answers the question. A question that needs
 * two passages wants both; one that no document answers wants none.
 */

const LIMIT = 0.9;

interface Question {
  question: string;
  /** A piece of each passage that answers it. */
  answers: { file: string; passage: string }[];
}

interface Quote {
  file: string | undefined;
  text: string;
}

const questions: Question[] = JSON.parse(readFileSync(new URL('./questions.json', import.meta.url), 'utf8'));
const service = await startTestService();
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
    results.push({ ...question, language, quotes, isRight: isRight(question, quotes) });
  }

  for (const { question, quotes, isRight } of results) {
    if (isRight) continue;
    const said = quotes.map(({ file, text }) => `${file}: ${text.slice(0, 80)}`).join(' + ');
    console.log(`${question}\n    ${said || 'not told'}`);
  }
  const languages = Map.groupBy(results, ({ language }) => language);
  const rows = [...languages].map(([language, asked]) => {
    const right = asked.filter((result) => result.isRight).length;
    return [language, { questions: asked.length, right, share: round(right / asked.length), limit: LIMIT }];
  });
  console.table(Object.fromEntries(rows));
  for (const asked of languages.values()) {
    if (asked.filter((result) => result.isRight).length < LIMIT * asked.length) process.exitCode = 1;
  }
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
