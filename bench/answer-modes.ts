import { readFileSync } from 'node:fs';
import { askIn } from '#service/testing/ask-question.ts';
import { readSampleFiles } from '#service/testing/sample-files.ts';
import { AnswerMode } from '#shared/service-api/conversations.ts';
import { median } from './measures/median.ts';
import { addAll, makeDocuments, startServiceHere } from './measures/service-here.ts';

/**
 * How long answers take in each mode beside the same ones in `standard` (`times`), which the menu of the modes promises
 * (`promised`): half of the questions take longer than that, and half of them less. The service says its words without a
 * pause here, so this is all work. Each question is asked in all modes in a row, so that a busy machine slows all of them.
 */

const promised: Record<AnswerMode, number> = { fast: 0.7, standard: 1, thorough: 2, deep: 3 };

/** In a folder of a few documents there is nothing to search, so that all modes would take as long. */
const MORE = 1000;
const texts = /\.(?:md|txt|html|tsv|csv)$/;

/** Every so many of the known questions, as often. */
const STEP = 3;
const ROUNDS = 3;
/** The first ones load what all need. */
const WARM_UP = 10;

const here = await startServiceHere();
try {
  const { client } = here;
  const project = await addAll(client, [...readSampleFiles(), ...makeDocuments(MORE, texts)]);
  const questions: { question: string; after?: string[] }[] = JSON.parse(
    readFileSync(new URL('./questions.json', import.meta.url), 'utf8'),
  );
  const asked = questions.filter(({ after }, i) => !after && i % STEP === 0);
  /** Of each question and mode the shortest time, which other programs have disturbed the least. */
  const times = new Map(AnswerMode.options.map((mode) => [mode, new Map<string, number>()]));
  for (const { question } of [...asked.slice(0, WARM_UP), ...Array(ROUNDS).fill(asked).flat()]) {
    for (const [answer_mode, taken] of times) {
      const { id } = (await client.post('/core/conversations', { project_id: project })).body;
      const start = performance.now();
      await askIn(client, id, question, { answer_mode });
      const ms = performance.now() - start;
      taken.set(question, Math.min(ms, taken.get(question) ?? ms));
    }
  }
  const standard = times.get('standard') ?? new Map<string, number>();
  const rows = [...times].map(([mode, taken]) => {
    const ratios = [...taken].map(([question, ms]) => ms / (standard.get(question) ?? ms));
    return [
      mode,
      {
        'median ms': round(median([...taken.values()])),
        times: round(median(ratios)),
        promised: promised[mode],
      },
    ];
  });
  console.table(Object.fromEntries(rows));
} finally {
  await here.close();
}

function round(value: number): number {
  return Math.round(value * 100) / 100;
}
