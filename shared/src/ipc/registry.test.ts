import { expect, test } from 'vitest';
import { ipcChannel } from './contract.ts';
import { ipcContractRegistry } from './registry.ts';

test('every message has a channel of its own', () => {
  const contracts = Object.entries(ipcContractRegistry);
  const methods = contracts.flatMap(([name, contract]) =>
    contract.methods.map((key) => ipcChannel(name, key)),
  );
  const events = contracts.flatMap(([name, contract]) => contract.events.map((key) => ipcChannel(name, key)));
  expect([contracts.length, methods.length, events.length]).toEqual([14, 101, 22]);
  expect(new Set([...methods, ...events]).size).toBe(123);
  expect(contracts.every(([name, contract]) => contract.name === name)).toBe(true);
});
