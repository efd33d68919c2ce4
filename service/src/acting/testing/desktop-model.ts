/** An element of a window, as the tools report it. */
export interface ElementModel {
  role: string;
  name?: string;
  value?: string;
  box?: [number, number, number, number];
  isFocused?: boolean;
  isDisabled?: boolean;
  onClick?(desktop: DesktopModel): void;
}

export interface AppModel {
  name: string;
  title?: string;
  elements: ElementModel[];
  /** Text that can only be recognised in the picture of the window. */
  picture?: { words: string; at: [number, number]; onClick?(desktop: DesktopModel): void }[];
  onKey?(keys: string, desktop: DesktopModel): void;
  /** Handles typed text, for applications without text fields. */
  onType?(text: string, desktop: DesktopModel): void;
  isForbidden?: boolean;
}

class Refusal extends Error {
  readonly details: Record<string, unknown>;
  constructor(code: string, details: Record<string, unknown> = {}) {
    super(code);
    this.details = { code, message: '실행하지 않았다.', ...details };
  }
}

type Result = { ok: boolean; result?: Record<string, unknown>; error?: Record<string, unknown> };

/** Simulates the tools for other applications in memory. */
export class DesktopModel {
  readonly apps: AppModel[];
  readonly log: string[] = [];
  readonly granted = new Set<string>();
  front: AppModel | undefined;
  isOn = true;
  /** Called before each tool. If it returns an error, the tool fails with it. */
  onTool: (tool: string) => Record<string, unknown> | undefined = () => undefined;
  /** The user interrupts the next text after this many characters. */
  interruptAfter: number | undefined;
  /** The user interrupts the next input by this tool before anything is done. */
  interrupted: string | undefined;
  /** The user moves the mouse after each input. */
  isUserActive = false;
  /** Take back what was typed, word by word. */
  readonly #changes: (() => void)[] = [];
  #caret = 0;
  #hasSelected = false;
  /** Whether the user has interrupted the latest input. */
  #isInterrupted = false;

  constructor(apps: AppModel[]) {
    this.apps = apps;
  }

  run(tool: string, input: Record<string, unknown>): Result {
    try {
      const refused = this.onTool(tool);
      if (refused) throw new Refusal(String(refused.code), refused);
      return { ok: true, result: this.#do(tool, input) };
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      return { ok: false, error: error.details };
    }
  }

  textOf(name: string): string | undefined {
    return this.apps.flatMap(({ elements }) => elements).find((one) => one.name === name)?.value;
  }

  close(): void {
    this.log.push(`closed ${this.front?.name}`);
    this.front = undefined;
  }

  #do(tool: string, input: Record<string, unknown>): Record<string, unknown> {
    if (tool === 'computer_request_enable') {
      this.isOn = true;
      return { mode: 'ask', done: '사용자가 컴퓨터 조작을 묻기 모드로 켰다.' };
    }
    if (!this.isOn) throw new Refusal('disabled');
    if (tool === 'computer_request_apps') return this.#grant(input.apps as string[]);
    if (tool === 'computer_ax_tree') {
      const app = input.app ? this.apps.find(({ name }) => name === input.app) : this.front;
      if (!app) throw new Refusal('blocked', { rule: 'no_target' });
      if (!this.granted.has(app.name)) throw new Refusal('app_not_granted');
      if (this.front !== app) this.log.push(`open ${app.name}`);
      this.front = app;
      return { observation: this.#observe(app) };
    }
    const { front } = this;
    if (!front) throw new Refusal('blocked', { rule: 'no_target' });
    const done = this.#act(front, tool, input);
    const isInterrupted = this.#isInterrupted;
    this.#isInterrupted = false;
    return {
      done,
      ...(this.front && { observation: this.#observe(this.front) }),
      ...((this.isUserActive || isInterrupted) && { user_intervened: true }),
      ...(isInterrupted && { input_interrupted: true }),
    };
  }

  #grant(asked: readonly string[]): Record<string, unknown> {
    const found = asked.flatMap(
      (name) => this.apps.find((app) => app.name.toLowerCase() === name.toLowerCase()) ?? [],
    );
    const granted = found.filter(({ isForbidden }) => !isForbidden).map(({ name }) => name);
    for (const name of granted) this.granted.add(name);
    return {
      done: '',
      granted,
      denied: [],
      forbidden: found.filter(({ isForbidden }) => isForbidden).map(({ name }) => name),
      not_found: found.length > 0 ? [] : asked,
    };
  }

  #act(app: AppModel, tool: string, input: Record<string, unknown>): string {
    if (tool === this.interrupted) {
      this.interrupted = undefined;
      this.#isInterrupted = true;
      return '사용자가 끼어들어 이 행동은 실행하지 않았거나 끝내지 못했다.';
    }
    const element = typeof input.ref === 'number' ? app.elements[input.ref] : undefined;
    if (input.ref !== undefined && !element) throw new Refusal('stale_ref');
    if (tool === 'computer_click') {
      const [x, y] = [input.x, input.y];
      const words = app.picture?.find(({ at }) => at[0] === x && at[1] === y);
      this.log.push(`click ${element?.name ?? words?.words}`);
      if (element) this.#focus(app, element);
      (element ?? words)?.onClick?.(this);
      return '눌렀다.';
    }
    if (tool === 'computer_type') {
      if (element) this.#focus(app, element);
      const text = String(input.text);
      const written = text.slice(0, this.interruptAfter);
      this.#isInterrupted = this.interruptAfter !== undefined;
      this.interruptAfter = undefined;
      if (app.onType) app.onType(written, this);
      else this.#type(app, written);
      return this.#isInterrupted
        ? `사용자가 끼어들어 입력을 멈췄다. 앞 ${written.length}자까지만 들어갔을 수 있다.`
        : '입력했다.';
    }
    if (tool === 'computer_key') {
      const keys = String(input.keys);
      this.log.push(`key ${keys}`);
      const focused = app.elements.find(({ isFocused }) => isFocused);
      if (/^(?:ctrl\+end|cmd\+down)$/.test(keys)) this.#caret = focused?.value?.length ?? 0;
      if (/^(?:ctrl|cmd)\+a$/.test(keys)) this.#hasSelected = true;
      if (/^(?:ctrl|cmd)\+z$/.test(keys)) this.#changes.pop()?.();
      if (keys === 'alt+f4') this.close();
      app.onKey?.(keys, this);
      return '눌렀다.';
    }
    if (tool !== 'computer_scroll') throw new Refusal('invalid_input');
    this.log.push(`scroll ${input.direction}`);
    return '스크롤했다.';
  }

  /** A click sets the cursor in the middle of the text. */
  #focus(app: AppModel, element: ElementModel): void {
    for (const one of app.elements) one.isFocused = one === element;
    this.#caret = Math.floor((element.value?.length ?? 0) / 2);
    this.#hasSelected = false;
  }

  #type(app: AppModel, written: string): void {
    const field = app.elements.find(({ isFocused }) => isFocused);
    if (!field || !/^Text/.test(field.role)) throw new Refusal('failed');
    if (field.role.includes('Secure')) throw new Refusal('blocked', { rule: 'password_field' });
    const value = this.#hasSelected ? '' : (field.value ?? '');
    const caret = this.#hasSelected ? 0 : this.#caret;
    const words = written.match(/\S*\s*/g) ?? [];
    for (let i = 0; i < words.length - 1; i++) {
      const kept = value.slice(0, caret) + words.slice(0, i).join('') + value.slice(caret);
      this.#changes.push(() => {
        field.value = kept;
      });
    }
    field.value = value.slice(0, caret) + written + value.slice(caret);
    this.#caret = caret + written.length;
    this.#hasSelected = false;
    this.log.push(`type ${written}`);
  }

  #observe({ name: app, title = app, elements, picture = [] }: AppModel): Record<string, unknown> {
    const items = elements.map(({ role, name = '', value, box, isFocused, isDisabled }, ref) => ({
      ref,
      role,
      name,
      box: box ?? [100, 100 + ref * 50, 400, 140 + ref * 50],
      ...(value && value !== name && { value }),
      ...(isDisabled && { enabled: false }),
      ...(isFocused && { focused: true }),
    }));
    const words = picture.map(({ words: one, at }) => `${JSON.stringify(one)} (${at.join(',')})`);
    return {
      app,
      window_title: title,
      elements: items,
      elements_total: items.length,
      ...(words.length > 0 && { text: ['OS 문자 인식(요소 목록에 없는 글):', ...words].join('\n') }),
    };
  }
}
