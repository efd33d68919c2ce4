import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { projectRoot } from './project.ts';

interface RunningService {
  address: string;
  /** What the service says of itself when it is ready: its address and the first account. */
  greeting: string;
  stop(): Promise<void>;
  /** Ends it without a chance to tidy up. */
  kill(): Promise<void>;
}

export interface ServiceOptions {
  /** The system chooses, unless told. */
  port?: number;
  env?: NodeJS.ProcessEnv;
  /** Gets what else the service prints, such as the mails that it would send. */
  print?(line: string): void;
}

/** Starts the local service with its development switch and waits until it answers. */
export async function startService(
  dataFolder: string,
  { port = 0, env, print = console.log }: ServiceOptions = {},
): Promise<RunningService> {
  const args = ['service/src/main.ts', '--data', dataFolder, '--port', `${port}`, '--dev'];
  const child = spawn(process.execPath, ['--disable-warning=ExperimentalWarning', ...args], {
    cwd: projectRoot,
    env: { ...process.env, ...env },
    // By the channel the service learns when this process has gone.
    stdio: ['ignore', 'pipe', 'inherit', 'ipc'],
  });
  const exited = once(child, 'exit');
  const end = async (signal: NodeJS.Signals) => {
    child.kill(signal);
    await exited;
  };
  const ready = Promise.withResolvers<{ greeting: string; address: string }>();
  createInterface({ input: child.stdout as Readable }).on('line', (line) => {
    const address = /ready at (http:\S+),/.exec(line)?.[1];
    if (address) ready.resolve({ greeting: line, address });
    else print(line);
  });
  exited.then(() => ready.reject(new Error('The local service did not start.')), ready.reject);
  return { ...(await ready.promise), stop: () => end('SIGTERM'), kill: () => end('SIGKILL') };
}
