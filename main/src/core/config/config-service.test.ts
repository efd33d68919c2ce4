import { DatabaseSync } from 'node:sqlite';
import { BrowserWindow } from 'electron';
import { beforeEach, expect, test, vi } from 'vitest';
import type { ConfigChange } from '#shared/ipc/namespaces/config.ts';
import { ConfigRepository } from './config-repository.ts';
import { ConfigService } from './config-service.ts';

let db: DatabaseSync;
let service: ConfigService;
let changes: ConfigChange[];

beforeEach(() => {
  db = new DatabaseSync(':memory:');
  service = new ConfigService(new ConfigRepository({ db }));
  changes = [];
  service.on('changed', (change) => changes.push(change));
});

test('keeps any value that JSON has a form for', () => {
  for (const value of ['ko', 0, false, null, ['*.pdf'], { date: 'Mon', skippedVersion: '2.0' }]) {
    service.set('key', value);
    expect(service.get('key')).toEqual(value);
  }
  expect(service.get('absent')).toBeNull();
});

test('tells only what changes', () => {
  service.set('a', { x: 1, y: 2 });
  service.set('a', { x: 1, y: 2 });
  service.set('a', { y: 2, x: 1 });
  service.delete('a');
  service.delete('a');
  expect(changes).toEqual([
    { key: 'a', value: { x: 1, y: 2 } },
    { key: 'a', value: { y: 2, x: 1 } },
    { key: 'a', value: null },
  ]);
});

test('deleting a stored null is a change', () => {
  service.set('a', null);
  service.delete('a');
  expect(changes).toHaveLength(2);
});

test('refuses what JSON has no form for and keeps the old value', () => {
  service.set('a', 1);
  expect(() => service.set('a', undefined)).toThrow();
  expect(() => service.set('a', 1n)).toThrow();
  expect(service.get('a')).toBe(1);
  expect(changes).toHaveLength(1);
});

test('a damaged text fails with its key', () => {
  db.exec("INSERT INTO config VALUES ('a', '{')");
  expect(() => service.get('a')).toThrow(
    expect.objectContaining({ code: ['Config', 'JsonParse'], meta: { key: 'a', raw: '{' } }),
  );
});

test('every open window hears of a change, whatever happens to the others', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const sent: unknown[] = [];
  const window = (send: () => void, destroyed = false) => ({
    isDestroyed: () => destroyed,
    webContents: { isDestroyed: () => destroyed, isLoadingMainFrame: () => false, send },
  });
  const broken = {
    isDestroyed: () => false,
    get webContents() {
      throw new Error('gone');
    },
  };
  vi.spyOn(BrowserWindow, 'getAllWindows').mockReturnValue([
    broken,
    window(() => sent.push('destroyed'), true),
    window((...args: unknown[]) => sent.push(args)),
  ] as never);
  service.set('language', 'en');
  expect(sent).toEqual([['config:changed', { key: 'language', value: 'en' }]]);
});
