import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Control } from './control.ts';
import type { ControlAddress } from './control-server.ts';

const START_TIME_LIMIT_MS = 150_000;

/** What surrounds the pages of a running application. */
export type RemoteShell = {
  [Name in keyof Control]: (...args: Parameters<Control[Name]>) => Promise<ReturnType<Control[Name]>>;
};

/** Waits until the application runs, which has to be started with `control-server.ts`. */
export async function connectToShell(userData: string): Promise<RemoteShell> {
  const deadline = Date.now() + START_TIME_LIMIT_MS;
  for (;;) {
    try {
      const remote = remoteShell(JSON.parse(await readFile(join(userData, 'control.json'), 'utf8')));
      await remote.windows();
      return remote;
    } catch (error) {
      if (Date.now() > deadline) throw new Error('The application does not run', { cause: error });
      await sleep(50);
    }
  }
}

function remoteShell({ port, secret }: ControlAddress): RemoteShell {
  const call = async (name: string, args: unknown[]) => {
    const request = { method: 'POST', headers: { authorization: secret }, body: JSON.stringify(args) };
    const response = await fetch(`http://127.0.0.1:${port}/${name}`, request);
    if (!response.ok) throw new Error(await response.text());
    return response.json();
  };
  return new Proxy({} as RemoteShell, {
    // A promise that resolves to this asks it for `then`.
    get: (_target, name) => (name === 'then' ? undefined : (...args: unknown[]) => call(String(name), args)),
  });
}
