import { createHash } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openServer } from '#service/http/open-server.ts';
import { startService } from '#service/service.ts';
import { ServiceSettings } from '#service/settings/service-settings.ts';
import { askQuestion } from '#service/testing/ask-question.ts';
import { readSampleFiles } from '#service/testing/sample-files.ts';
import { TestClient } from '#service/testing/test-client.ts';
import { createProject, type TestFile, untilRead, uploadDocuments } from '#service/testing/test-documents.ts';

/**
 * How many documents a minute of one core's time brings from upload to COMPLETED, and how long a question to
 * 10,000 documents waits for the first word of its answer. Beside them stands what no service could beat:
 * only hashing the same files, and an empty call.
 */

const PER_MINUTE_LIMIT = 1000;
const FIRST_WORD_LIMIT_MS = 200;
const BATCH = 50;

const samples = readSampleFiles().filter(({ content_type }) => !content_type);
const folder = mkdtempSync(join(tmpdir(), 'torvan-bench-'));
const settings = ServiceSettings.parse({ passwordCost: 2, wordDelayMs: 0 });
// In this process, so that its computing time can be told; that of the uploads counts as well.
const service = await startService({
  folder,
  server: await openServer(0),
  isDevelopment: false,
  settings,
  print() {},
});
try {
  const client = await TestClient.signedIn({ ...service, account: settings.firstAccount });
  const mixed = copies(samples, 1000);
  const mixedCost = await computingMs(() => addAll(mixed));
  const hashingCost = await computingMs(async () => mixed.forEach(hash));

  const texts = copies(
    samples.filter(({ filename }) => /\.(txt|md|html)$/.test(filename)),
    10_000,
  );
  const projectId = await addAll(texts);
  const questions = [
    '월세가 얼마야?',
    '환불은 며칠 안에 돼?',
    'How long are backups kept?',
    'Who repairs the lift?',
  ];
  const waits: number[] = [];
  const calls: number[] = [];
  for (const question of [...questions, ...questions, ...questions]) {
    waits.push((await askQuestion(client, projectId, question)).firstWordMs);
    calls.push(await time(() => client.get('/core/models')));
  }

  const perMinute = (ms: number) => (mixed.length / ms) * 60_000;
  const measured = perMinute(mixedCost);
  const longest = Math.max(...waits);
  console.table({
    'documents a minute and core': row(measured, perMinute(hashingCost), PER_MINUTE_LIMIT),
    'ms to the first word, median': row(median(waits), median(calls), FIRST_WORD_LIMIT_MS),
    'ms to the first word, longest': row(longest, Math.max(...calls), FIRST_WORD_LIMIT_MS),
  });
  if (measured < PER_MINUTE_LIMIT || longest > FIRST_WORD_LIMIT_MS) process.exitCode = 1;

  async function addAll(files: readonly TestFile[]): Promise<number> {
    const id = await createProject(client);
    const batches = Array.from({ length: Math.ceil(files.length / BATCH) }, (_, i) =>
      files.slice(i * BATCH, (i + 1) * BATCH),
    );
    for (const batch of batches) await uploadDocuments(client, id, batch);
    const documents = await untilRead(client, id, 200);
    const failed = documents.filter(({ status }) => status === 'FAILED').length;
    if (failed > 0) throw new Error(`${failed} documents could not be read`);
    return id;
  }
} finally {
  await service.close();
  rmSync(folder, { recursive: true });
}

/** A number at its end makes every copy a document of its own; none of the formats minds. */
function copies(files: readonly TestFile[], count: number): TestFile[] {
  return Array.from({ length: count }, (_, i) => {
    const file = files[i % files.length] as TestFile;
    return {
      ...file,
      content: Buffer.concat([Buffer.from(file.content as Buffer), Buffer.from(`\n${i}\n`)]),
    };
  });
}

function hash({ content }: TestFile): string {
  return createHash('md5').update(content).digest('hex');
}

/** Of all threads together. */
async function computingMs(work: () => Promise<unknown>): Promise<number> {
  const before = process.cpuUsage();
  await work();
  const { user, system } = process.cpuUsage(before);
  return (user + system) / 1000;
}

async function time(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0;
}

function row(measured: number, atBest: number, limit: number) {
  return { measured: Math.round(measured), 'at best': Math.round(atBest), limit };
}
