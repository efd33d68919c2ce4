import { spawn } from 'node:child_process';
import { text } from 'node:stream/consumers';

const ENGLISH_WORD = /^[a-z][a-z'’]*$/i;

/**
 * What may be meant by a misspelt word. Undefined if it is right, if it is not English, or if the program `hunspell` is
 * not installed.
 */
export async function correctionsOf(word: string): Promise<string[] | undefined> {
  if (!ENGLISH_WORD.test(word)) return undefined;
  const checker = spawn('hunspell', ['-a', '-d', 'en_US'], { stdio: ['pipe', 'pipe', 'ignore'] });
  checker.once('error', () => {});
  checker.stdin.once('error', () => {});
  checker.stdin.end(`^${word}\n`);
  // "& wrod 2 1: word, rod", or "# wrod 1" if it knows nothing like it.
  const answer = /^[&#] \S+ [^:\n]*(?:: (.+))?$/m.exec(await text(checker.stdout));
  return answer ? (answer[1]?.split(', ') ?? []) : undefined;
}
