import { readdirSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { type IpcContract, ipcChannel } from './contract.ts';
import { ipcContractRegistry } from './registry.ts';

const contracts: readonly IpcContract[] = Object.values(ipcContractRegistry);

test('every message has its own channel', () => {
  const channels = contracts.flatMap(({ name, methods, events }) =>
    [...methods, ...events].map((key) => ipcChannel(name, key)),
  );
  expect(new Set(channels).size).toBe(channels.length);
});

test('every namespace is registered', () => {
  const folder = new URL('namespaces', import.meta.url);
  const declared = readdirSync(folder).flatMap((file) => [
    ...readFileSync(new URL(`namespaces/${file}`, import.meta.url), 'utf8').matchAll(
      /defineIpcContract\('(\w+)'/g,
    ),
  ]);
  expect(declared.map(([, name]) => name).sort()).toEqual(contracts.map(({ name }) => name).sort());
});
