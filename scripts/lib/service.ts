import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { Obstacle } from './obstacle.ts';
import { projectRoot } from './project.ts';

export interface RunningService {
  /** Whoever asks there waits until the service has started. */
  address: string;
  /** Fails if the service ends before. */
  ready: Promise<unknown>;
  stop(): Promise<void>;
  /** Ends it without a chance to tidy up. */
  kill(): Promise<void>;
}

/** From the project's folder. */
const BUILT_SERVICE = 'service/dist/main.js';

export interface ServiceOptions {
  /** The system chooses, unless told. */
  port?: number;
  env?: NodeJS.ProcessEnv;
  /** Starts sooner than its sources, which do without a build. */
  isBuilt?: boolean;
  /** Gets what the service prints, such as its first account and the mails that it would send. */
  print?(line: string): void;
}

/** Starts the local service with its development switch, and waits for nothing but its address. */
export async function startService(
  dataFolder: string,
  { port = 0, env, isBuilt = false, print = console.log }: ServiceOptions = {},
): Promise<RunningService> {
  // Opened here, so that nobody has to wait for the address until the process runs.
  const socket = createServer().listen(port, '127.0.0.1');
  await once(socket, 'listening');
  const address = `http://127.0.0.1:${(socket.address() as AddressInfo).port}`;
  const program = isBuilt ? BUILT_SERVICE : 'service/src/main.ts';
  const args = [program, '--data', dataFolder, '--dev'];
  const child = spawn(process.execPath, ['--disable-warning=ExperimentalWarning', ...args], {
    cwd: projectRoot,
    env: { ...process.env, ...env },
    // By the channel the service gets its port, and learns when this process has gone.
    stdio: ['ignore', 'pipe', 'inherit', 'ipc'],
  });
  // Whoever connects before this process has let go of the port would wait here in vain.
  const handedOver = new Promise<unknown>((resolve) => {
    child.send('port', socket, () => socket.close(resolve));
  });
  createInterface({ input: child.stdout as Readable }).on('line', print);
  const exited = once(child, 'exit');
  const end = async (signal: NodeJS.Signals) => {
    child.kill(signal);
    await exited;
  };
  const notStarted = exited.then(() => {
    throw new Obstacle('The local service did not start.');
  });
  notStarted.catch(() => {});
  await Promise.race([handedOver, notStarted]);
  const ready = Promise.race([once(child, 'message'), notStarted]);
  ready.catch(() => {});
  return { address, ready, stop: () => end('SIGTERM'), kill: () => end('SIGKILL') };
}
