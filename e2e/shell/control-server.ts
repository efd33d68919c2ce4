/**
 * Loaded before the application's own program, makes `Control` callable for whoever may read the folder of
 * the user's data. Only a test run names this file to Electron or to the stand-in.
 */
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { app } from 'electron';
import { Control } from './control.ts';

/** Where a client finds the running application, and what it has to say to be heard. */
export interface ControlAddress {
  port: number;
  secret: string;
}

const control = new Control();

void app.whenReady().then(async () => {
  // A second launch hands over to the running application, which is the one to be reached.
  if (!app.hasSingleInstanceLock()) return;
  const address = await serve();
  const file = join(app.commandLine.getSwitchValue('user-data-dir'), 'control.json');
  writeFileSync(file, JSON.stringify(address), { mode: 0o600 });
});

async function serve(): Promise<ControlAddress> {
  const secret = randomBytes(16).toString('hex');
  const server = createServer(async (request, response) => {
    if (request.headers.authorization !== secret) {
      response.writeHead(403).end();
      return;
    }
    try {
      response.end(JSON.stringify((await call(request)) ?? null));
    } catch (error) {
      response.writeHead(500).end(String(error));
    }
  });
  server.unref().listen(0, '127.0.0.1');
  await once(server, 'listening');
  return { port: (server.address() as AddressInfo).port, secret };
}

async function call(request: IncomingMessage): Promise<unknown> {
  const name = request.url?.slice(1) as keyof Control;
  if (!Object.getOwnPropertyNames(Control.prototype).includes(name)) throw new Error(`Unknown: ${name}`);
  const args = (await json(request)) as never[];
  return (control[name] as (...args: never[]) => unknown)(...args);
}
