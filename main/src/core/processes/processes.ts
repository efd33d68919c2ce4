import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process';
import { once } from 'node:events';
import { ProcessGuard } from './process-guard.ts';
import { endTree, endTreesNow } from './process-trees.ts';

/** How long a program has to end by itself once it is asked to. */
const GRACE_MS = 3_000;

export interface StartOptions {
  cwd?: string;
  env?: NodeJS.ProcessEnv;
  /** By default the program reads nothing and prints into pipes. */
  stdio?: SpawnOptions['stdio'];
}

export interface RunOptions extends Omit<StartOptions, 'stdio'> {
  input?: string;
  /** What it prints beyond so many bytes is thrown away. */
  mostOutput?: number;
  signal?: AbortSignal;
}

export interface FinishedRun {
  /** Null when a signal ended it. */
  exitCode: number | null;
  stdout: string;
  stderr: string;
  /** It printed more than was kept. */
  isCut: boolean;
}

/** The programs that the application runs. None outlives it, nor does anything that they start themselves. */
export class Processes {
  readonly #guard = new ProcessGuard();
  readonly #running = new Set<number>();

  /** Fails when the program can't be started. */
  async start(program: string, args: readonly string[], options: StartOptions = {}): Promise<RunningProcess> {
    const child = spawn(program, args, {
      stdio: ['ignore', 'pipe', 'pipe'],
      ...options,
      // A group of its own, to be ended as a whole.
      detached: process.platform !== 'win32',
      windowsHide: true,
    });
    await once(child, 'spawn');
    const letGo = this.adopt(child.pid as number);
    return new RunningProcess(child, letGo);
  }

  /** For short runs: waits for the end, and keeps what was printed. */
  async run(program: string, args: readonly string[], options: RunOptions = {}): Promise<FinishedRun> {
    const { input, mostOutput = 10_000_000, signal, ...others } = options;
    signal?.throwIfAborted();
    const running = await this.start(program, args, {
      ...others,
      stdio: [input === undefined ? 'ignore' : 'pipe', 'pipe', 'pipe'],
    });
    const { child } = running;
    // A program may end before it has read everything.
    child.stdin?.on('error', () => {}).end(input);
    const [stdout, stderr] = [new KeptOutput(mostOutput), new KeptOutput(mostOutput)];
    child.stdout?.on('data', (chunk) => stdout.add(chunk));
    child.stderr?.on('data', (chunk) => stderr.add(chunk));
    const stop = () => running.kill();
    signal?.addEventListener('abort', stop, { once: true });
    try {
      if (signal?.aborted) stop();
      await once(child, 'close');
    } finally {
      signal?.removeEventListener('abort', stop);
    }
    signal?.throwIfAborted();
    return {
      exitCode: child.exitCode,
      stdout: stdout.text,
      stderr: stderr.text,
      isCut: stdout.isCut || stderr.isCut,
    };
  }

  /** Has a process that was started otherwise end with the application as well; answers what lets go of it. */
  adopt(pid: number): () => void {
    this.#running.add(pid);
    this.#guard.add(pid);
    return () => {
      if (this.#running.delete(pid)) this.#guard.remove(pid);
    };
  }

  /** Ends all that still run. */
  dispose(): void {
    endTreesNow([...this.#running]);
  }
}

export class RunningProcess {
  readonly child: ChildProcess;
  /** The exit code; null when a signal ended it. */
  readonly exited: Promise<number | null>;

  constructor(child: ChildProcess, letGo: () => void) {
    this.child = child;
    const { promise, resolve } = Promise.withResolvers<number | null>();
    this.exited = promise;
    child.once('exit', (exitCode) => {
      endGroup(child.pid as number);
      letGo();
      resolve(exitCode);
    });
    child.on('error', ({ message }) => console.warn('[PROCESSES]', message));
  }

  get hasExited(): boolean {
    return this.child.exitCode !== null || this.child.signalCode !== null;
  }

  /** Asks it to end, and kills it when it does not. What it started ends with it. */
  async end(graceMs = GRACE_MS): Promise<void> {
    if (!this.hasExited) await endTree(this.child.pid as number, graceMs);
    await this.exited;
  }

  /** At once, with all that it started. */
  kill(): void {
    if (!this.hasExited) endTreesNow([this.child.pid as number]);
  }
}

/** What a program left running in its group when it ended by itself. */
function endGroup(pid: number): void {
  if (process.platform === 'win32') return;
  try {
    process.kill(-pid, 'SIGKILL');
  } catch {
    // Nobody was left.
  }
}

/** The beginning of what a program prints. */
class KeptOutput {
  readonly #most: number;
  readonly #chunks: Buffer[] = [];
  #size = 0;
  isCut = false;

  constructor(most: number) {
    this.#most = most;
  }

  get text(): string {
    return Buffer.concat(this.#chunks).toString();
  }

  add(chunk: Buffer): void {
    const kept = chunk.subarray(0, this.#most - this.#size);
    this.isCut ||= kept.length < chunk.length;
    this.#size += kept.length;
    if (kept.length > 0) this.#chunks.push(kept);
  }
}
