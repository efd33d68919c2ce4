import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { findRunningService, leaveServiceAddress } from './service-address.ts';

test('a service is found as long as who started it runs, not a stranger at its port', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'service-address-'));
  expect(await findRunningService(folder)).toBeUndefined();
  const server = createServer((_request, response) => response.end()).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  leaveServiceAddress(folder, address);
  expect(await findRunningService(folder)).toBe(address);

  const ended = spawn(process.execPath, ['--version'], { stdio: 'ignore' });
  await once(ended, 'exit');
  const file = join(folder, 'service.address');
  writeFileSync(file, readFileSync(file, 'utf8').replace(`${process.pid}`, `${ended.pid}`));
  expect(await findRunningService(folder)).toBeUndefined();
});
