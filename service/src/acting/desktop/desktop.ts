import type {
  ComputerCapability,
  ComputerToolFailure,
  ComputerToolRecord,
} from '#shared/computer-use/tool-calls.ts';
import { applicationNames } from '../command/app-names.ts';
import type { LatestWork } from '../command/latest-work.ts';
import { StepFailed } from '../step-failed.ts';
import type { Events, Tools } from '../tools.ts';
import { type Observation, readObservation, type WindowElement } from './read-observation.ts';

/** How often a window is read again for something that may still appear. */
const RETRIES = 3;

/** How often an input is tried when the user keeps interrupting it. */
export const MAX_TRIES = 3;

/** A window as it was when it was last read. */
export interface WindowSnapshot {
  app: string;
  title: string;
  elements: readonly WindowElement[];
}

export interface DesktopOptions {
  tools: Tools;
  /** Shown to the user who is asked to allow an application. */
  reason: string;
  /** The state of computer control, as the client sent it with the question. */
  offer: Partial<ComputerCapability> | undefined;
  latest?: LatestWork;
}

/** The user's desktop. Every tool returns the window as it is after the call, which is kept in `window`. */
export class Desktop {
  readonly tools: Tools;
  readonly #options: DesktopOptions;
  #isOn: boolean;
  window: WindowSnapshot | undefined;

  constructor(options: DesktopOptions) {
    this.tools = options.tools;
    this.#options = options;
    this.#isOn = options.offer?.mode !== 'off';
  }

  get isMac(): boolean {
    return this.#options.offer?.platform === 'mac';
  }

  /** Whether the command can go on in an application that was used before. */
  get hasApp(): boolean {
    return this.window !== undefined || this.#options.latest?.app !== undefined;
  }

  /** The text that the previous answer wrote. */
  get latestText(): string | undefined {
    return this.#options.latest?.text;
  }

  /** Whether the words name the application that is used at the moment. */
  isUsing(name: string): boolean {
    const app = this.window?.app ?? this.#options.latest?.app;
    return app !== undefined && app.toLowerCase() === name.toLowerCase();
  }

  /** Asks the user for an application and opens it. If it is not installed, similar ones are tried (see `app-names`). */
  async *open(said: string): Events<WindowSnapshot> {
    const { texts } = this.tools;
    yield* this.#turnOn();
    const names = applicationNames(said, this.isMac);
    for (const name of names) {
      const input = { apps: [name], reason: this.#options.reason };
      const result = yield* this.#call('computer_request_apps', input, name);
      const { granted = [], forbidden = [] } = result as Partial<Record<string, string[]>>;
      const [app] = granted;
      if (app) return yield* this.look(app);
      if (forbidden.length > 0) throw new StepFailed(texts.isForbidden(said));
    }
    throw new StepFailed(texts.noSuchApp(names[0] ?? said));
  }

  /** The window that the command is about. */
  async *current(): Events<WindowSnapshot> {
    if (this.window) return this.window;
    const { latest } = this.#options;
    if (latest?.app) return yield* this.open(latest.app);
    yield* this.#turnOn();
    return yield* this.look();
  }

  async *look(app?: string): Events<WindowSnapshot> {
    yield* this.#call('computer_ax_tree', app ? { app } : {}, app ?? this.window?.app);
    return this.window as WindowSnapshot;
  }

  /** Calls a tool that acts on the window. Returns false if the user interrupted it. */
  async *act(tool: string, input: Record<string, unknown>, detail: string): Events<boolean> {
    const { observation, input_interrupted } = yield* this.#call(tool, input, detail);
    // An action that has closed the window has nothing to show.
    if (!observation) this.window = undefined;
    return !input_interrupted;
  }

  /** Presses keys such as "ctrl+s". */
  async *press(keys: string): Events<void> {
    for (let tries = 0; tries < MAX_TRIES; tries++) {
      if (yield* this.act('computer_key', { keys }, keys)) return;
      yield* this.look(this.window?.app);
    }
    throw new StepFailed(this.tools.texts.steppedIn);
  }

  /** Reads the window again a few times until `find` returns something. */
  async *waitFor<Result>(
    find: (elements: readonly WindowElement[]) => Result | undefined,
  ): Events<Result | undefined> {
    yield* this.current();
    for (let looks = 0; ; looks++) {
      const found = find(this.window?.elements ?? []);
      if (found !== undefined || looks === RETRIES) return found;
      await this.tools.pause();
      yield* this.look();
    }
  }

  /** The current state of an element that was read earlier. */
  now({ ref, role, name }: WindowElement): WindowElement | undefined {
    const { elements = [] } = this.window ?? {};
    const alike = elements.filter((one) => one.role === role);
    const sameName = alike.filter((one) => one.name === name);
    // A ref alone is not reliable: numbering starts again when another conversation uses the desktop.
    const isSame = (one: WindowElement) => one.ref === ref && ref !== undefined;
    return sameName.find(isSame) ?? sameName[0] ?? alike.find(isSame);
  }

  async *#turnOn(): Events<void> {
    if (this.#isOn) return;
    const result = yield* this.tools.call('computer_request_enable', { reason: this.#options.reason });
    if (!result.ok) throw new StepFailed(this.tools.texts.staysOff);
    this.#isOn = true;
  }

  async *#call(tool: string, input: Record<string, unknown>, detail?: string): Events<ComputerToolRecord> {
    const answer = yield* this.tools.call(tool, input, detail);
    if (!answer.ok) {
      // The rule that blocked a call is more specific than the error code.
      const { code = '', rule = '' } = (answer.error ?? {}) as Partial<ComputerToolFailure>;
      throw new StepFailed(this.tools.explain(rule, code));
    }
    const result = (answer.result ?? {}) as ComputerToolRecord & { observation?: Observation };
    const { observation } = result;
    if (observation) {
      const { app, window_title } = observation;
      this.window = { app, title: window_title ?? '', elements: readObservation(observation) };
    }
    return result;
  }
}
