import { Obstacle } from './lib/obstacle.ts';

/** Runs a command of the project by its name. Where a person has to help, it says so in a sentence. */
const [name] = process.argv.splice(2, 1);
try {
  await import(`./commands/${name}.ts`);
} catch (error) {
  console.error(sentenceFor(error) ?? error);
  process.exit(1);
}

function sentenceFor(error: unknown): string | undefined {
  if (error instanceof Obstacle) return error.message;
  const isDiskFull = error instanceof Error && /ENOSPC|No space left|disk is full/i.test(error.message);
  return isDiskFull ? 'The disk is full.' : undefined;
}
