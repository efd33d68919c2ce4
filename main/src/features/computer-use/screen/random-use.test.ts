import { AsyncLocalStorage } from 'node:async_hooks';
import { expect, test } from 'vitest';
import { randomFrom } from '#shared/testing/random-from.ts';
import { appCategoryOf } from '../access/blocked-apps.ts';
import type { Box } from '../driver/computer-driver.ts';
import { boxCenter } from '../format/boxes.ts';
import { ResumeTimeoutError, RunStoppedError } from '../session/run-faults.ts';
import type { ReceivedInput, SimulatedElement, SimulatedWindow } from '../testing/simulated-desktop.ts';
import { SimulatedRun, withoutWaiting, withSimulatedTime } from '../testing/simulated-run.ts';
import type { TurnCall } from '../turn-call.ts';
import { createScreenExecutor } from './create-screen-executor.ts';
import { createScreenToolRunner } from './tool-runner.ts';

/** For a longer search: `SCREEN_CALLS=100000 npm run unit -- random-use`. */
const CALLS = Number(process.env.SCREEN_CALLS ?? 2000);
const FIRST_SEED = Number(process.env.SCREEN_FIRST_SEED ?? 1);
const TIME_LIMIT_MS = Math.max(60_000, CALLS * 10);
const CALLS_OF_A_TASK = 5;
const TASKS_OF_A_SEED = 4;

const turns = ['a', 'b'] as const;
type Turn = (typeof turns)[number];
/** `com.apple.Terminal` is blocked, whatever the user has granted. */
const grants = { a: ['notes.app', 'mail.app', 'com.apple.Terminal'], b: ['chat.app'] };
const apps = [...grants.a, ...grants.b, 'bank.app'];

const titles = ['Next', 'Pay', 'Delete', 'Name'];
const texts = ['Hello', 'mina\tsecret', 'Dear Mina,\nsee you at 3 pm', '\t \t \n', 'x'.repeat(70)];
const combos = ['Return', 'Tab', 'space', 'a', 'cmd+v', 'cmd+s', 'Escape', 'shift+Tab', 'Delete'];
const textKeys = /^((shift\+)?(.|space)|cmd\+v)$/;
const inputCommands = ['press', 'click', 'type', 'key', 'scroll', 'raise', 'moveWindow'];

/** The call that sends the current input. */
const callAtWork = new AsyncLocalStorage<TurnCall>();

withSimulatedTime();

test(
  'with random calls and random events, no input reaches an application that must not get it',
  async () => {
    let received = 0;
    for (let seed = FIRST_SEED; seed < FIRST_SEED + CALLS / CALLS_OF_A_TASK / TASKS_OF_A_SEED; seed++) {
      const world = new World(seed);
      await world.play();
      expect(world.offences, `SCREEN_FIRST_SEED=${seed}`).toEqual([]);
      received += world.run.desktop.inputs.length;
    }
    expect(received).toBeGreaterThan(CALLS / 10);
  },
  TIME_LIMIT_MS,
);

class World {
  readonly offences: string[] = [];
  readonly run = new SimulatedRun();
  readonly #random: (below: number) => number;
  readonly #executor = createScreenExecutor(this.run.context);
  readonly #runner = createScreenToolRunner({ exe: this.#executor, session: this.run.session });
  #lastTouch = performance.now() - 60_000;

  constructor(seed: number) {
    this.#random = randomFrom(seed);
    const { desktop } = this.run;
    for (const id of apps) desktop.addApp({ id, windows: [this.#window()] });
    desktop.onInput = (input) => this.#check(input);
    desktop.onCommand = (name) => {
      const quiet = (performance.now() - this.#lastTouch) / 1000;
      desktop.idle = { key: quiet, press: quiet, move: quiet };
      // Inputs take effect at once, so events only happen between them.
      if (!inputCommands.includes(name) && this.#random(100) === 0) this.#disturb();
    };
    this.run.answer = () => {
      for (let events = this.#random(4); events > 0; events--) this.#disturb();
      return this.#random(4) ? 'allow' : 'deny';
    };
  }

  async play(): Promise<void> {
    for (let tasks = 0; tasks < TASKS_OF_A_SEED; tasks++) {
      for (const turn of turns) {
        const granted = grants[turn].map((id) => ({ id, name: id }));
        this.run.access.grant(turn, granted, 'once');
      }
      const isAlone = this.#random(4) > 0;
      const working = isAlone ? [this.#one(turns)] : turns;
      await withoutWaiting(Promise.all(working.map((turn) => this.#work(turn))));
    }
    for (const turn of turns) this.#endTurn(turn);
  }

  /** The agent looks at an application and then calls random tools. */
  async #work(turn: Turn): Promise<void> {
    const app = this.#one(this.#random(8) ? grants[turn] : apps);
    await this.#callTool(turn, 'computer_ax_tree', { app });
    for (let calls = 1; calls < CALLS_OF_A_TASK; calls++) {
      const element = this.#one(this.run.desktop.apps).windows[0]?.elements[0];
      const [x, y] = element ? boxCenter(element.box) : [this.#random(1000), this.#random(1000)];
      const place = this.#random(2) ? { ref: this.#random(30) } : { x, y };
      const text = this.#one(texts);
      const [name, input] = this.#one<[name: string, input: Record<string, unknown>]>([
        ['computer_screenshot', {}],
        ['computer_click', { ...place, double: this.#random(3) === 0 }],
        ['computer_type', { text, submit: this.#random(3) === 0 }],
        ['computer_type', { text, ...place }],
        ['computer_key', { keys: this.#one(combos) }],
        ['computer_scroll', place],
      ]);
      await this.#callTool(turn, name, input);
    }
  }

  async #callTool(turn: Turn, name: string, input: Record<string, unknown>): Promise<void> {
    const call = this.run.call(turn);
    try {
      await callAtWork.run(call, () => this.#runner.run(call, name, input));
    } catch (error) {
      if (!(error instanceof RunStoppedError || error instanceof ResumeTimeoutError)) throw error;
      this.#endTurn(turn);
    }
  }

  #check(input: ReceivedInput): void {
    const { session, access } = this.run;
    const call = callAtWork.getStore();
    const turnId = call?.turnId ?? '';
    const { state } = session;
    const isText =
      input.kind === 'type' || (input.kind === 'key' && textKeys.test([...input.mods, input.key].join('+')));
    const offence =
      (call?.signal.aborted && 'after its turn has ended') ||
      ((state.status !== 'running' || state.turnId !== turnId) && `while the run is ${state.status}`) ||
      (!access.isGranted(turnId, { id: input.appId }) && 'without permission') ||
      (appCategoryOf('mac', input.appId) && 'in an application that is never controlled') ||
      (isText && input.secure && 'in a password field');
    if (offence) this.offences.push(`${JSON.stringify(input)} ${offence}`);
  }

  /** A random action of the user or of an application. */
  #disturb(): void {
    const { desktop, session } = this.run;
    const app = this.#one(desktop.apps);
    const [window] = app.windows;
    const element = window && this.#one(window.elements);
    this.#one([
      () => desktop.bringToFront(app.pid),
      () => desktop.bringToFront(app.pid),
      () => desktop.focus(element),
      () => desktop.focus(element),
      () => void app.windows.unshift(this.#window()),
      () => void app.windows.shift(),
      () => {
        desktop.apps = desktop.apps.filter((other) => other !== app);
        desktop.bringToFront(desktop.addApp({ id: this.#one(apps), windows: [this.#window()] }).pid);
      },
      () => {
        if (element) element.title = this.#one(titles);
      },
      () => {
        this.#lastTouch = performance.now();
      },
      () => session.hold(),
      () => session.resume(),
      () => session.stop('user_stop'),
      () => this.#endTurn(this.#one(turns)),
      () => this.run.access.endTurn(this.#one(turns)),
    ])();
  }

  #endTurn(turnId: Turn): void {
    this.run.endTurn(turnId);
    this.#executor.reset(turnId);
  }

  #window(): SimulatedWindow {
    const box: Box = [this.#random(500), this.#random(500), 300 + this.#random(200), 300];
    const elements = Array.from({ length: 6 }, (_, row): SimulatedElement => {
      const role = this.#one(['AXButton', 'AXTextField', 'AXTextArea']);
      const isSecure = role === 'AXTextField' && this.#random(2) === 0;
      return {
        role,
        title: this.#one(titles),
        box: [box[0] + 10, box[1] + 10 + row * 45, 250, 40],
        ...(isSecure && { subrole: 'AXSecureTextField' }),
        isDefault: role === 'AXButton' && this.#random(2) === 0,
        needsPointer: this.#random(3) === 0,
        onPress: () => this.#random(3) === 0 && this.#disturb(),
      };
    });
    return { id: this.#random(1e9), title: '', layer: this.#random(6) ? 0 : 8, box, elements };
  }

  #one<Item>(items: readonly Item[]): Item {
    return items[this.#random(items.length)] as Item;
  }
}
