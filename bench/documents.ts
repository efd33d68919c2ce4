import { createHash } from 'node:crypto';
import { addAll, makeDocuments, startServiceHere } from './measures/service-here.ts';

/**
 * How many documents a minute of one core's time brings from upload to COMPLETED. Beside it stands what no service
 * could beat: only hashing the same files.
 */

const DOCUMENTS = 1000;
const PER_MINUTE_LIMIT = 1000;

const service = await startServiceHere();
try {
  const documents = makeDocuments(DOCUMENTS);
  const perMinute = async (work: () => unknown) =>
    Math.round((DOCUMENTS / (await computingMs(work))) * 60_000);
  const measured = await perMinute(() => addAll(service.client, documents));
  const atBest = await perMinute(() =>
    documents.forEach(({ content }) => void createHash('md5').update(content).digest('hex')),
  );
  console.table({
    'documents a minute and core': { measured, 'at best': atBest, limit: PER_MINUTE_LIMIT },
  });
  if (measured < PER_MINUTE_LIMIT) process.exitCode = 1;
} finally {
  await service.close();
}

/** Of all threads together. */
async function computingMs(work: () => unknown): Promise<number> {
  const before = process.cpuUsage();
  await work();
  const { user, system } = process.cpuUsage(before);
  return (user + system) / 1000;
}
