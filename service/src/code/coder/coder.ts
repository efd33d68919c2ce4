import type { ModelCall } from '../dialogue.ts';
import { coderTexts } from './texts.ts';
import { type Wish, wishOf } from './wishes.ts';
import { type Piece, Refusal, type Situation, type Work } from './work.ts';
import { listFolder, makeFile, replaceName, runTests, undo } from './works.ts';

/** How the agent tells that a command in the background has ended. */
const NOTICE = /^<shell [^>]*command="([^\n]*)">\n/;

/** The agent asks for a summary of a conversation that has become too long, with headings that it can check. */
const SUMMARY = /<template>\n(## .+)\n/;

/** What the model answers next. */
export function answerTo({ hasTools, instructions, turns }: ModelCall): Piece[] {
  const turn = turns.at(-1);
  if (!turn) return [];
  const [, heading] = SUMMARY.exec(turn.prompt) ?? [];
  if (heading) return [{ kind: 'say', text: `${heading}\n- ${titleOf(turns[0]?.prompt ?? '')}` }];
  if (!hasTools) return [{ kind: 'say', text: titleOf(turn.prompt) }];
  const said = turns.findLast(({ prompt }) => !NOTICE.test(prompt))?.prompt ?? '';
  const texts = coderTexts[/\p{Script=Hangul}/u.test(said) ? 'ko' : 'en'];
  const [, endedCommand] = NOTICE.exec(turn.prompt) ?? [];
  if (endedCommand) return [{ kind: 'say', text: texts.commandEnded(endedCommand) }];
  const work = workFor(turn.prompt, {
    texts,
    earlier: turns.slice(0, -1),
    folder: /Working directory: (.+)/.exec(instructions)?.[1]?.trim() ?? '',
    canShowPages: instructions.includes('torvan-preview'),
  });
  try {
    let step = work.next([]);
    for (const { results } of turn.rounds) if (!step.done) step = work.next(results);
    return step.done ? [{ kind: 'say', text: step.value }] : step.value;
  } catch (error) {
    if (error instanceof Refusal) return [{ kind: 'say', text: texts.refused }];
    throw error;
  }
}

function workFor(prompt: string, situation: Situation): Work {
  const steps = stepsOf(prompt);
  return steps.length > 0 ? carryOut(steps) : workOf(wishOf(prompt), situation);
}

function workOf(wish: Wish | undefined, situation: Situation): Work {
  switch (wish?.kind) {
    case 'list':
      return listFolder(situation);
    case 'make':
      return makeFile(wish, situation);
    case 'replace':
      return replaceName(wish, situation);
    case 'test':
      return runTests(situation);
    case 'undo':
      return undo(situation);
    default:
      return explain(situation);
  }
}

// biome-ignore lint/correctness/useYield: It is said at once.
function* explain({ texts }: Situation): Work {
  return texts.help;
}

const STEP = /^(say|think|wait|tool) (.+)$/;

/** A prompt may spell out what the model is to do, a step a line, so that everything can be tried. */
function stepsOf(prompt: string): Piece[] {
  return prompt.split('\n').flatMap((line): Piece[] => {
    const [, verb, rest = ''] = STEP.exec(line) ?? [];
    if (verb === 'say' || verb === 'think') return [{ kind: verb, text: rest }];
    if (verb === 'wait') return [{ kind: 'wait', milliseconds: Number(rest) }];
    if (verb !== 'tool') return [];
    const [, name = '', input = '{}'] = /^(\S+) ?(.+)?$/.exec(rest) ?? [];
    return [{ kind: 'call', call: { name, input: JSON.parse(input) } }];
  });
}

/** Calls that follow each other are made at once. */
function* carryOut(steps: readonly Piece[]): Work {
  let pieces: Piece[] = [];
  for (const [i, step] of steps.entries()) {
    pieces.push(step);
    if (step.kind === 'call' && steps[i + 1]?.kind !== 'call') {
      yield pieces;
      pieces = [];
    }
  }
  if (pieces.length > 0) yield pieces;
  return '';
}

/** The message to be named stands between others, which say how to name it. */
function titleOf(prompt: string): string {
  const message = /<message>\n([\s\S]*?)\n<\/message>/.exec(prompt)?.[1] ?? prompt;
  return message.trim().split(/\s+/).slice(0, 6).join(' ').slice(0, 60);
}
