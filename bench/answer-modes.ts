import { readFileSync } from 'node:fs';
import { askIn } from '#service/testing/ask-question.ts';
import { readSampleFiles } from '#service/testing/sample-files.ts';
import { AnswerMode } from '#shared/service-api/conversations.ts';
import { median } from './measures/median.ts';
import { addAll, startServiceHere } from './measures/service-here.ts';

/**
 * How long an answer takes in each mode beside the same question in `standard` (`times`), which the menu of the modes
 * promises (`promised`). The service says its words without a pause here, so this is all work. Each question is asked in
 * all modes in a row.
 */

const promised: Record<AnswerMode, number> = { fast: 0.7, standard: 1, thorough: 2, deep: 3 };

/** Every so many of the known questions. */
const STEP = 6;

const here = await startServiceHere();
try {
  const { client } = here;
  const project = await addAll(client, readSampleFiles());
  const questions: { question: string; after?: string[] }[] = JSON.parse(
    readFileSync(new URL('./questions.json', import.meta.url), 'utf8'),
  );
  const times = new Map<AnswerMode, number[]>(AnswerMode.options.map((mode) => [mode, []]));
  const asked = questions.filter(({ after }, i) => !after && i % STEP === 0);
  for (const { question } of [...asked.slice(0, 5), ...asked]) {
    for (const [answer_mode, taken] of times) {
      const { id } = (await client.post('/core/conversations', { project_id: project })).body;
      const { message } = await askIn(client, id, question, { answer_mode });
      taken.push(message.duration_ms ?? 0);
    }
  }
  const standard = times.get('standard') ?? [];
  const rows = [...times].map(([mode, taken]) => {
    const ratios = taken.slice(5).map((ms, i) => ms / Math.max(1, standard[i + 5] ?? 1));
    return [
      mode,
      { 'median ms': median(taken), times: Math.round(median(ratios) * 100) / 100, promised: promised[mode] },
    ];
  });
  console.table(Object.fromEntries(rows));
} finally {
  await here.close();
}
