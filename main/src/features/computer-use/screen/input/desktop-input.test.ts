import { describe, expect, test, vi } from 'vitest';
import { parseKeyCombo } from '../../format/key-combos.ts';
import { UserIntervenedError } from '../../session/run-faults.ts';
import type { SimulatedElement } from '../../testing/simulated-desktop.ts';
import { SimulatedRun, withoutWaiting, withSimulatedTime } from '../../testing/simulated-run.ts';
import type { Action } from './action.ts';
import { DesktopInput } from './desktop-input.ts';

withSimulatedTime();

const button: SimulatedElement = { role: 'AXButton', title: 'Next', box: [110, 110, 80, 20] };
const password: SimulatedElement = {
  role: 'AXTextField',
  subrole: 'AXSecureTextField',
  box: [110, 150, 80, 20],
};

const commands = {
  press: (input, action) => input.press(action, 0),
  click: (input, action) => input.click(action, [120, 120], { button: 'left', count: 1, mods: [] }),
  scroll: (input, action) => input.scroll(action, [120, 120], 1, 0),
  type: (input, action) => input.type(action, 'Hello'),
  key: (input, action) => input.key(action, parseKeyCombo('a')),
  raise: (input, action) => input.raise(action, 0),
  moveWindow: (input, action) => input.moveWindow(action, 0, [0, 0]),
} satisfies Record<string, (input: DesktopInput, action: Action) => Promise<unknown>>;
type Command = keyof typeof commands;
const all = Object.keys(commands) as Command[];

const events: [what: string, happen: (run: SimulatedRun) => void, stops: readonly Command[]][] = [
  ['the turn ends', (run) => run.endTurn(), all],
  ['the user stops the run', (run) => run.session.stop('user_stop'), all],
  ['the user takes over', (run) => run.session.hold(), all],
  ['the permission is withdrawn', (run) => run.access.endTurn('turn'), all],
  [
    'another application comes to the front',
    ({ desktop }) => desktop.bringToFront(desktop.addApp({ id: 'mail.app' }).pid),
    all,
  ],
  [
    'something of another application appears under the pointer',
    ({ desktop }) => {
      const warning = { id: 1, title: '', layer: 8, box: [100, 100, 50, 50] as const, elements: [] };
      desktop.addApp({ id: 'mail.app', windows: [warning] });
    },
    ['click', 'scroll'],
  ],
  ['the focus moves into a password field', ({ desktop }) => desktop.focus(password), ['type', 'key']],
];

async function send(command: Command, happen?: (run: SimulatedRun) => void, moment?: number) {
  const run = new SimulatedRun();
  const target = run.desktop.addApp({ id: 'notes.app' }, [button, password]);
  run.access.grant('turn', [target], 'once');
  const driver = await run.context.driver();
  await driver.elements(target.pid, { max: 10, maxValue: 1, store: true });
  const call = run.call();
  run.session.begin(call, null, 'look', 'Notes');
  let reads = 0;
  run.desktop.onCommand = (name) => {
    if (name !== command && reads++ === moment) happen?.(run);
  };
  const work = commands[command](new DesktopInput(run.context), { call, driver, target });
  // Some events pause the run until the user resumes it.
  const end = setTimeout(() => run.endTurn(), 10 * 60_000);
  await withoutWaiting(work.catch(() => {}));
  clearTimeout(end);
  run.endTurn();
  return { reads, received: run.desktop.inputs.length };
}

test('a click of the user on another window always pauses the typing instead of failing it', async () => {
  let sent = 0;
  for (let moment = 0; sent === 0; moment++) {
    const run = new SimulatedRun();
    const { desktop } = run;
    const target = desktop.addApp({ id: 'notes.app' }, [button]);
    run.access.grant('turn', [target], 'once');
    const driver = await run.context.driver();
    const call = run.call();
    run.session.begin(call, null, 'look', 'Notes');
    vi.advanceTimersByTime(100);
    let reads = 0;
    let clickedAt: number | undefined;
    desktop.onCommand = () => {
      if (reads++ === moment) {
        clickedAt = performance.now();
        desktop.bringToFront(desktop.addApp({ id: 'mail.app' }).pid);
      }
      if (clickedAt !== undefined) desktop.idle.press = (performance.now() - clickedAt) / 1000;
    };
    const typing = new DesktopInput(run.context).type({ call, driver, target }, 'Hello');
    const failure = await withoutWaiting(typing.catch((error) => error));
    sent = desktop.inputs.length;
    if (sent === 0) expect(failure, `at moment ${moment}`).toBeInstanceOf(UserIntervenedError);
    run.endTurn();
  }
});

describe.each(events)('nothing is sent if %s', (_, happen, stopped) => {
  test.each(stopped)('%s', async (command) => {
    const { reads, received } = await send(command);
    expect(received).toBe(1);
    for (let moment = 0; moment < reads; moment++) {
      expect(await send(command, happen, moment), `at moment ${moment}`).toMatchObject({ received: 0 });
    }
  });
});
