/*
 * Plays random sequences of acts by two users, an agent and a network against a simulated service,
 * and looks for lost or doubled words and for windows that disagree. Each seed yields a list of
 * steps, which `faultOf` plays in a fresh `World`, lets settle and then checks. The steps are
 * drawn before the first one is played, so `shrink` can leave some out and replay the others
 * unchanged. `describe` then tells the shortened sequence that still fails.
 */
import { expect, test } from 'vitest';
import { randomFrom } from '#shared/testing/random-from.ts';
import { isDirty } from './canvas-sync.ts';
import { check, Fault, type PersonAtWindow, settle, World } from './testing/simulated-people.ts';
import { redo, undo } from './undo.ts';

/** `CANVAS_SEEDS=5000 npm run unit -- simulation` tries more random sequences. */
const SEEDS = Number(process.env.CANVAS_SEEDS ?? 60);
const STEPS = 200;

type Act = (window: PersonAtWindow, choice: number) => unknown;

/** What users do, and how often. */
const people: Record<string, [weight: number, act: Act]> = {
  write: [14, (window) => window.write()],
  select: [4, (window, choice) => window.select(choice)],
  split: [3, (window) => window.split()],
  erase: [2, (window, choice) => window.erase(choice % 5)],
  undo: [1, (window) => undo(window.editor, (transaction) => window.edit(transaction))],
  redo: [1, (window) => redo(window.editor, (transaction) => window.edit(transaction))],
  choose: [2, (window, choice) => window.resolve(choice % 4 > 0)],
  revert: [1, (window) => window.revert()],
  save: [1, (window, choice) => window.call({ to: 'save', isForced: choice % 2 === 0 })],
  restore: [1, (window, choice) => window.restore(choice)],
  reload: [1, (window, choice) => (!isDirty(window.state) || choice % 9 === 0) && window.reload()],
};

/** What happens without users, and how often. */
const others: Record<string, [weight: number, act: Act]> = {
  autosave: [5, (window) => window.fireAutosave()],
  arrive: [9, (window) => window.sent && window.world.arrive(window.sent)],
  answer: [9, (window) => window.receiveAnswer(window.sent?.answer)],
  'no answer': [2, (window) => window.timeOut()],
  'arrive late': [2, ({ world }, choice) => world.arriveLate(choice % (world.late.length || 1))],
  agent: [5, (window, choice) => window.world.runAgent(window, choice)],
  event: [5, (window) => window.receiveRunEvent()],
  load: [1, (window) => window.call({ to: 'load' })],
  snapshot: [1, (window) => window.call({ to: 'snapshot' })],
  export: [1, (window) => window.call({ to: 'snapshot', isOfSaved: true })],
};

/**
 * Repeats each name as often as its weight, so that an even draw respects the weights: they add up
 * to 71, and `write` with 14 is drawn for about a fifth of the steps.
 */
const namesOf = (acts: typeof people) =>
  Object.entries(acts).flatMap(([name, [weight]]) => Array<string>(weight).fill(name));
const names = [...namesOf(people), ...namesOf(others)];

interface Step {
  window: 0 | 1;
  name: string;
  choice: number;
}

/** Whether the service tells which saves it has taken, and in how many rounds a word may stand twice in the end. */
test.each([
  [{ tellsSaves: true }, 0],
  // If the agent has already replaced most of what such a save contained, nobody can tell whether it was taken.
  [{ tellsSaves: false }, SEEDS / 200],
])(
  'no word is lost and all windows agree in the end, whatever users, the agent and the network do: %o',
  (service, mostDoubled) => {
    const first = Number(process.env.CANVAS_FIRST_SEED ?? 1);
    let doubled = 0;
    for (let seed = first; seed < first + SEEDS; seed += 1) {
      const random = randomFrom(seed);
      const size = random(7);
      // In some rounds, users pause often.
      const pauses = random(4);
      const steps = Array.from({ length: STEPS }, (): Step => {
        const name = names[random(names.length)] as string;
        // With `pauses` at 0 no act is replaced; at 3, about three of four user acts become the
        // receipt of a run event.
        const isPause = people[name] && random(4) < pauses;
        return { window: random(3) ? 0 : 1, name: isPause ? 'event' : name, choice: random(10_000) };
      });
      const findFault: FindFault = (steps) => faultOf(new World(size, service), steps);
      const fault = findFault(steps);
      if (fault?.endsWith(' is there twice')) doubled += 1;
      // The allowance grows with the number of seeds: 60 give 0.3, so the first doubled word
      // already fails, while 5000 let 25 rounds pass. Other faults fail at once.
      if (fault && (!fault.endsWith(' is there twice') || doubled > mostDoubled)) {
        expect.fail(describe(`Seed ${seed}, size ${size}`, findFault, shrink(findFault, steps)));
      }
    }
  },
);

type FindFault = (steps: readonly Step[]) => string | undefined;

function faultOf(world: World, steps: readonly Step[]): string | undefined {
  try {
    for (const window of world.windows) window.call({ to: 'load' });
    for (const { window: index, name, choice } of steps) {
      const window = world.windows[index];
      // A person's own act first ends their composition. Acts without users leave it open, so
      // answers and agent texts also come in the middle of a syllable.
      if (people[name]) window.compose(false);
      (people[name] ?? others[name])?.[1](window, choice);
    }
    settle(world);
    check(world);
  } catch (error) {
    // A crash counts as a fault as well and is told with its stack, so that it can be shrunk like
    // a broken expectation.
    return error instanceof Fault ? error.message : `${(error as Error).stack}`;
  }
}

/** Removes the steps that are not needed to reproduce the fault. */
function shrink(findFault: FindFault, all: Step[]): Step[] {
  let steps = all;
  // For 200 steps, this tries to cut runs of 100, 50, 25, 12, 6, 3 and 1. After a cut, `at` stays
  // where it is, because the following steps have moved up to it.
  for (let count = steps.length >> 1; count; count >>= 1) {
    for (let at = 0; at < steps.length; ) {
      const fewer = steps.toSpliced(at, count);
      if (!findFault(fewer)) at += count;
      else if (count === 1) return shrink(findFault, fewer);
      else steps = fewer;
    }
  }
  return steps;
}

function describe(round: string, findFault: FindFault, steps: readonly Step[]): string {
  const told = steps.map(({ window, name, choice }) => `  ${'AB'[window]} ${name} ${choice}`);
  return [`${round}: ${findFault(steps)}`, ...told].join('\n');
}
