import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { type Browser, expect, type Page } from '@playwright/test';
import type { WindowType } from '#main/core/windows/window-configs.ts';
import { projectRoot } from '#scripts/lib/project.ts';
import { launchApplication, runsOnElectron } from '#scripts/running/application.ts';
import { attachTo, OPEN_TO_ATTACH, windowTypeOf } from '#scripts/running/attach.ts';
import { untilNoneRuns } from '#scripts/running/until-none-runs.ts';
import { supportedLanguages } from '#shared/i18n/language.ts';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import { connectToShell, type RemoteShell } from './shell/remote.ts';
import { textsIn } from './texts.ts';

const START_TIME_LIMIT_MS = 150_000;
const END_TIME_LIMIT_MS = 150_000;
/** For an end that nobody waits for. */
const KILL_AFTER_MS = 10_000;
/** Left to itself, a poll that has gone on for a second sleeps for a second at a time. */
const POLL_INTERVALS = [50];

interface ApplicationOptions {
  userData: string;
  settings: Partial<BuildSettings>;
  environment?: NodeJS.ProcessEnv;
  program?: string;
}

/** The running application as a person has it before them: its windows, its menus, its links. */
export class Application {
  readonly userData: string;
  readonly #options: ApplicationOptions;
  #process: ChildProcess | undefined;
  #browser: Browser | undefined;
  #shell: RemoteShell | undefined;
  readonly #stopping = new AbortController();
  log = '';

  constructor(options: ApplicationOptions) {
    this.userData = options.userData;
    this.#options = options;
  }

  get shell(): RemoteShell {
    if (!this.#shell) throw new Error('The application has not been started');
    return this.#shell;
  }

  get pages(): Page[] {
    return this.#browser?.contexts().flatMap((context) => context.pages()) ?? [];
  }

  async start(...args: string[]): Promise<void> {
    this.#process = this.#launch(args);
    await this.attach();
  }

  /** Also joins an application that started itself again. */
  async attach(): Promise<void> {
    await expect.poll(() => this.#browser?.isConnected() ?? false, { intervals: POLL_INTERVALS }).toBe(false);
    this.#browser = await attachTo(this.userData, AbortSignal.timeout(START_TIME_LIMIT_MS));
    this.#shell = await connectToShell(this.userData);
  }

  /** Starts the program once more, as a double click or a link in a browser does; it ends by itself. */
  async startAgain(...args: string[]): Promise<void> {
    await once(this.#launch(args), 'exit');
  }

  /** Waits for the window of this type, the latest where there are several. */
  async window(type: WindowType): Promise<Page> {
    return (await this.windows(type, 1)).at(-1) as Page;
  }

  /** Waits until there are so many windows of this type, or more. */
  async windows(type: WindowType, count: number): Promise<Page[]> {
    const find = () => this.pages.filter((page) => windowTypeOf(page) === type);
    await expect
      .poll(() => find().length, { message: `windows of type ${type}`, intervals: POLL_INTERVALS })
      .toBeGreaterThanOrEqual(count);
    return find();
  }

  async openWindowTypes(): Promise<string[]> {
    const windows = await this.shell.windows();
    return windows.map(({ url }) => url.replace(/^app:\/\/local\/([a-z-]+)\.html.*$/, '$1')).sort();
  }

  async hasEnded(): Promise<void> {
    const child = this.#process;
    if (child && child.exitCode === null && child.signalCode === null) {
      const signal = AbortSignal.timeout(END_TIME_LIMIT_MS);
      await once(child, 'exit', { signal }).catch((cause) => {
        throw new Error('The application still runs', { cause });
      });
    }
    if (runsOnElectron()) await untilNoneRuns(this.userData, this.#stopping.signal);
  }

  /** As people do who don't mind that documents are still on their way to the service, or the agent at work. */
  async quit(): Promise<void> {
    await this.shell.quit();
    for (const t of supportedLanguages.map(textsIn)) {
      for (const page of this.pages) {
        for (const title of ['common:closeConfirm.title', 'common:closeConfirm.agentTitle'] as const) {
          const question = page.getByRole('dialog', { name: t(title) });
          const answer = question.getByText(t('common:closeConfirm.confirm'), { exact: true });
          // Most pages ask nothing, and end.
          void answer.click().catch(() => {});
        }
      }
    }
    await this.hasEnded();
  }

  async kill(signal: NodeJS.Signals): Promise<void> {
    this.#process?.kill(signal);
    await this.hasEnded();
  }

  /** For good: a walk that took too long runs on after its end, and would start what nobody stops. */
  async stop(): Promise<void> {
    this.#stopping.abort(new Error('The walk is over'));
    await this.#browser?.close().catch(() => {});
    // Its pages may ask about documents on their way, and nobody answers any more.
    const end = setTimeout(() => this.#process?.kill('SIGKILL'), KILL_AFTER_MS);
    await this.kill('SIGTERM');
    clearTimeout(end);
  }

  #launch(args: string[]): ChildProcess {
    this.#stopping.signal.throwIfAborted();
    const { userData, settings, environment, program } = this.#options;
    const child = launchApplication({
      userData,
      settings,
      // Before anybody has chosen one, the language is the system's. People's systems have a key ring.
      args: ['--lang=en-US', '--password-store=gnome-libsecret', OPEN_TO_ATTACH, ...args],
      env: { TORVAN_HEADLESS: '1', ...environment },
      program,
      preload: join(projectRoot, 'e2e/dist/control-server.cjs'),
      stdio: 'pipe',
    });
    for (const stream of [child.stdout, child.stderr]) {
      stream?.setEncoding('utf8').on('data', (text: string) => {
        this.log += text;
      });
    }
    return child;
  }
}
