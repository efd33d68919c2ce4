import { askQuestion } from '#service/testing/ask-question.ts';
import { median } from './measures/median.ts';
import { addAll, makeDocuments, startServiceHere } from './measures/service-here.ts';

/**
 * How long a question to 50,000 documents waits for the first word of its answer. Beside it stands one plain pass over
 * the same texts for a single word. Making the documents takes minutes; asking them does not.
 */

const DOCUMENTS = 50_000;
const ROUNDS = 5;
const LIMIT_MS = 100;

const questions = [
  '월세가 얼마야?',
  '환불은 며칠 안에 돼?',
  'How long are backups kept?',
  'Who repairs the lift?',
];

const service = await startServiceHere();
try {
  const documents = makeDocuments(DOCUMENTS, /\.(txt|md|html)$/);
  const projectId = await addAll(service.client, documents);
  const texts = documents.map(({ content }) => content.toString());
  const waits: number[] = [];
  const passes: number[] = [];
  for (const question of Array.from({ length: ROUNDS }, () => questions).flat()) {
    waits.push((await askQuestion(service.client, projectId, question)).firstWordMs);
    const start = performance.now();
    for (const text of texts) text.includes('zzz');
    passes.push(performance.now() - start);
  }
  const measured = Math.round(median(waits));
  console.table({
    'ms to the first word': {
      first: Math.round(waits[0] ?? 0),
      median: measured,
      longest: Math.round(Math.max(...waits)),
      'one pass': Math.round(median(passes)),
      limit: LIMIT_MS,
    },
  });
  if (measured > LIMIT_MS) process.exitCode = 1;
} finally {
  await service.close();
}
