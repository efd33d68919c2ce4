import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { ComputerRunState } from '#shared/computer-use/run-state.ts';
import { NotificationGate } from '../../../core/shell/notification-gate.ts';
import type { Overlay, PanelAction } from '../overlay/overlay.ts';
import { SimulatedDesktop } from '../testing/simulated-desktop.ts';
import { silentOverlay } from '../testing/simulated-run.ts';
import type { TurnCall } from '../turn-call.ts';
import { createRunSession } from './create-run-session.ts';
import type { RunSession } from './run-session.ts';

let desktop: SimulatedDesktop;
let session: RunSession;
let states: string[];
let shown: string[];
let keys: Map<string, () => void>;
let notifications: NotificationGate;
let press: (action: PanelAction) => void;

beforeEach(() => {
  vi.useFakeTimers();
  desktop = new SimulatedDesktop();
  states = [];
  shown = [];
  keys = new Map();
  notifications = new NotificationGate();
  session = createRunSession({
    driver: async () => desktop.driver(),
    publish: (state) => states.push(nameOf(state)),
    overlay: recordingOverlay(),
    notificationGate: notifications,
    shortcuts: {
      register: (key: string, callback: () => void) => Boolean(keys.set(key, callback)),
      isRegistered: (key: string) => keys.has(key),
      unregister: (key: string) => void keys.delete(key),
    },
  });
});

afterEach(() => {
  vi.useRealTimers();
});

function recordingOverlay(): Overlay {
  const record =
    (name: string) =>
    (...args: unknown[]) =>
      void shown.push([name, ...args.filter((arg) => arg !== null)].join(' '));
  return {
    ...silentOverlay,
    setPanelActionHandler: (handler) => {
      press = handler;
    },
    showRunning: record('running'),
    updateRunningStep: record('step'),
    showCountdown: record('countdown'),
    tickCountdown: record('tick'),
    showHold: record('hold'),
    showLogin: record('login'),
    showLoginDetected: record('login detected'),
    showRecheck: record('recheck'),
    showFinal: record('final'),
    closeOverlay: record('close'),
  };
}

function nameOf(state: ComputerRunState): string {
  if (state.status === 'running') return state.recheck ? 'rechecking' : 'running';
  if (state.status === 'paused') return state.login?.detected ? 'login detected' : state.reason;
  return state.status;
}

const call = (turnId = 'a', signal = new AbortController().signal): TurnCall => ({ turnId, signal });
const begin = (turnId?: string) => session.begin(call(turnId), null, 'Click', 'Notes');
/** The state of a promise: "waiting", "goes on" or the name of its error. */
const outcomeOf = (work: Promise<void>) => {
  const outcome = { is: 'waiting' };
  work.then(
    () => Object.assign(outcome, { is: 'goes on' }),
    (error) => Object.assign(outcome, { is: error.name }),
  );
  return outcome;
};

/** Simulates input of the user at this moment. */
async function touch(...inputs: ('key' | 'press' | 'move')[]): Promise<void> {
  await wait(1);
  const start = performance.now();
  const before = desktop.idle;
  const since = () => (performance.now() - start) / 1000;
  desktop.idle = {
    get key() {
      return inputs.includes('key') ? since() : before.key;
    },
    get press() {
      return inputs.includes('press') ? since() : before.press;
    },
    get move() {
      return inputs.includes('move') ? since() : before.move;
    },
  };
}

const wait = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);

describe('the states after a sequence of events', () => {
  const touched = async () => {
    await touch('key');
    await wait(400);
  };
  const events: Record<string, () => unknown> = {
    begin,
    'begin another': () => begin('b'),
    approval: () => session.pause('approval'),
    confirm: () => session.pause('confirm'),
    touch: touched,
    hold: () => session.hold(),
    login: () => session.requestLogin('mail', true),
    'login seen': () => session.loginDetected(),
    resume: () => session.resume(),
    stop: () => session.stop('user_stop'),
    end: () => session.end('a'),
    done: () => session.end('a', true),
    'end another': () => session.end('b'),
    wait: () => wait(3000),
    'a minute': () => wait(60_000),
    'long silence': () => wait(90_000),
  };

  test.each([
    ['begin', 'running'],
    ['begin, begin', 'running running'],
    ['begin, approval, resume', 'running approval running'],
    ['begin, confirm, begin', 'running confirm'],
    ['begin, confirm, hold', 'running confirm'],
    ['begin, confirm, begin another', 'running confirm'],
    ['begin, touch, wait', 'running user_input running'],
    ['begin, touch, hold, wait, resume', 'running user_input hold running'],
    ['begin, login, wait, login seen, wait', 'running login login detected running'],
    ['begin, login, login seen, resume, wait', 'running login login detected running'],
    ['begin, login, login seen, stop, wait', 'running login login detected stopped'],
    ['begin, stop, end, wait', 'running stopped idle'],
    ['begin, hold, stop', 'running hold stopped'],
    ['begin, done, wait', 'running done idle'],
    ['begin, hold, done', 'running hold idle'],
    ['begin, end', 'running idle'],
    ['begin, end another', 'running'],
    ['begin, begin another, end another', 'running running idle'],
    ['begin, done, begin, wait', 'running done running'],
    ['begin, long silence', 'running idle'],
    ['begin, a minute, begin, a minute', 'running running'],
    ['begin, hold, long silence', 'running hold'],
    ['begin, hold, long silence, resume, long silence', 'running hold running idle'],
    ['approval, hold, login, login seen, resume, stop, end, done', ''],
  ])('%s', async (sequence, expected) => {
    for (const event of sequence.split(', ')) await events[event]?.();
    expect(states.join(' ')).toBe(expected);
    const { status } = session.state;
    expect(keys.has('Escape')).toBe(status === 'running');
    const show = vi.fn();
    notifications.run(show);
    expect(show).toHaveBeenCalledTimes(status === 'running' || status === 'paused' ? 0 : 1);
  });
});

test('a key press pauses the run until mouse and keyboard have been quiet for three seconds', async () => {
  begin();
  await touch('move');
  await wait(1000);
  expect(states).toEqual(['running']);
  await touch('press');
  await wait(2000);
  await touch('move');
  await wait(2900);
  expect(session.state).toMatchObject({ status: 'paused', reason: 'user_input' });
  expect(shown.filter((name) => name.startsWith('countdown'))).toEqual(['countdown 3 0']);
  expect(shown.at(-1)).toMatch(/^tick 1 0\.9/);
  await wait(300);
  expect(states).toEqual(['running', 'user_input', 'running']);
  await wait(1000);
  expect(session.interventions).toBe(1);
});

test('a click on the panel is not taken for work in another application', async () => {
  begin();
  await touch('press');
  await wait(250);
  press('take');
  await wait(1000);
  expect(states).toEqual(['running', 'hold']);
});

test.each<[string, number, () => unknown]>([
  ['an input', 0, () => outcomeOf(session.guardInput(call()))],
  ['the end of the countdown', 400, () => wait(3200)],
])('the user keeps control if they take it while the desktop is asked before %s', async (_, delay, ask) => {
  begin();
  await touch('key');
  await wait(delay);
  const asked = Promise.withResolvers<void>();
  desktop.onCommand = () => asked.promise;
  await ask();
  session.hold();
  asked.resolve();
  await wait(5000);
  expect(session.state).toMatchObject({ status: 'paused', reason: 'hold' });
});

test('the countdown also ends if the helper fails to report user input', async () => {
  begin();
  await touch('key');
  await wait(400);
  desktop.onCommand = () => {
    throw new Error('gone');
  };
  await wait(2600);
  expect(session.state.status).toBe('paused');
  await wait(600);
  expect(session.state.status).toBe('running');
});

test('Escape stops a turn until it ends, while other turns can run', async () => {
  begin();
  keys.get('Escape')?.();
  expect(session.state).toEqual({ status: 'stopped', turnId: 'a', reason: 'shortcut' });
  expect(shown.slice(-2)).toEqual(['close', 'final stopped']);
  expect(() => begin()).toThrow('run_stopped');
  begin('b');
  await wait(3000);
  expect(shown.at(-1)).toBe('running Click');
  await expect(session.ready(call())).rejects.toThrow('run_stopped');
  session.end('a');
  await session.ready(call());
});

test("the agent's own Escape key does not stop the run", async () => {
  begin();
  const pressing = session.withoutStopKey(async () => {
    expect(keys.has('Escape')).toBe(false);
    session.hold();
    session.resume();
    expect(keys.has('Escape')).toBe(false);
    throw new Error('failed');
  });
  await expect(pressing).rejects.toThrow('failed');
  expect(keys.has('Escape')).toBe(true);
});

describe('a call that waits', () => {
  test.each<[string, () => unknown, string]>([
    ['goes on when the run does', () => session.resume(), 'goes on'],
    ['ends when the run is stopped', () => session.stop('user_stop'), 'RunStoppedError'],
    ['ends with its turn', () => session.end('a'), 'RunStoppedError'],
    ['waits on if another turn ends', () => session.end('b'), 'waiting'],
    ['gives up after half an hour', () => wait(30 * 60_000), 'ResumeTimeoutError'],
    [
      'does not go on if the run is stopped right after',
      () => {
        session.resume();
        session.stop('user_stop');
      },
      'RunStoppedError',
    ],
    [
      'waits on if the user takes over again right after',
      () => {
        session.resume();
        session.hold();
      },
      'waiting',
    ],
  ])('%s', async (_name, act, expected) => {
    begin();
    session.hold();
    const outcome = outcomeOf(session.ready(call()));
    await act();
    await wait(0);
    expect(outcome.is).toBe(expected);
  });

  test('ends with its turn, even if another turn is paused', async () => {
    begin('b');
    session.hold();
    const turn = new AbortController();
    const outcomes = [session.ready(call()), session.ready(call('c', turn.signal))].map(outcomeOf);
    session.end('a');
    turn.abort();
    await wait(0);
    expect(outcomes.map(({ is }) => is)).toEqual(['RunStoppedError', 'RunStoppedError']);
    expect(session.state).toMatchObject({ status: 'paused', turnId: 'b' });
  });

  test('looks at the screen again if the user has intervened', async () => {
    begin();
    session.hold();
    const waiting = session.ready(call());
    session.resume();
    await waiting;
    expect(session.state).toMatchObject({ status: 'running', recheck: true });
    session.setStep('Look', 'Notes');
    expect(shown.at(-1)).toBe('recheck');
    session.endRecheck();
    expect(shown.at(-1)).toBe('step Look');
    expect(session.state).toEqual({ status: 'running', turnId: 'a', app: 'Notes', step: 'Look' });
    expect([session.takeStale(), session.takeStale()]).toEqual([true, false]);
  });
});

describe('before each input', () => {
  test('recent input of the user pauses the run', async () => {
    begin();
    await touch('press');
    const outcome = outcomeOf(session.guardInput(call(), 5));
    await wait(150);
    expect(session.state).toMatchObject({ reason: 'user_input' });
    await wait(3200);
    expect(outcome.is).toBe('UserIntervenedError');
  });

  test('a press on the panel stops the run, also if the press is noticed before the panel reports it', async () => {
    begin();
    await touch('press');
    const outcome = outcomeOf(session.guardInput(call()));
    await wait(50);
    press('stop');
    await wait(0);
    expect(outcome.is).toBe('RunStoppedError');
    expect(states).toEqual(['running', 'stopped']);
  });

  test.each<[string, () => void, string]>([
    ['stopped', () => session.stop('user_stop'), 'RunStoppedError'],
    ['taken over', () => session.hold(), 'waiting'],
    [
      'taken over and given back',
      () => {
        session.hold();
        session.resume();
      },
      'UserIntervenedError',
    ],
    ['paused for a question', () => session.pause('confirm'), 'waiting'],
  ])('a run that is %s while the desktop is being asked does not act', async (_name, act, expected) => {
    begin();
    const asked = Promise.withResolvers<void>();
    desktop.onCommand = () => asked.promise;
    const outcome = outcomeOf(session.guardInput(call()));
    act();
    asked.resolve();
    await wait(0);
    expect(outcome.is).toBe(expected);
  });

  test('a call of an ended turn is refused, and the panel stays closed', async () => {
    const turn = new AbortController();
    begin();
    turn.abort();
    session.end('a');
    shown.length = 0;
    await expect(session.guardInput(call('a', turn.signal))).rejects.toThrow('run_stopped');
    expect(() => session.begin(call('a', turn.signal), null, 'Click', 'Notes')).toThrow('run_stopped');
    expect(shown).toEqual([]);
  });

  test('the panel opens again when the agent continues after a long silence', async () => {
    begin();
    await wait(90_000);
    expect(shown.at(-1)).toBe('close');
    await session.guardInput(call());
    expect(shown.at(-1)).toBe('running');
    expect(keys.has('Escape')).toBe(true);
  });
});

test.each<[PanelAction, string]>([
  ['take', 'hold'],
  ['stop', 'stopped'],
  ['resume', 'running'],
  ['allow', 'confirm'],
])('the button "%s" of the panel leads to "%s" and gives the focus back', async (action, expected) => {
  const notes = desktop.addApp({ id: 'notes' });
  desktop.addApp({ id: 'torvan', pid: process.pid });
  begin();
  if (action === 'resume' || action === 'allow') session.pause('confirm');
  desktop.bringToFront(process.pid);
  press(action);
  await wait(0);
  expect(states.at(-1)).toBe(expected);
  expect(desktop.apps[0]).toBe(notes);
});
