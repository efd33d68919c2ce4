import { DatabaseSync } from 'node:sqlite';
import { BrowserWindow } from 'electron';
import { beforeEach, expect, test, vi } from 'vitest';
import type { ConfigChange } from '#shared/ipc/namespaces/config.ts';
import { Admission } from '../admission.ts';
import { ConfigRepository } from './config-repository.ts';
import { ConfigService } from './config-service.ts';

let db: DatabaseSync;
let admission: Admission;
let service: ConfigService;
let changes: ConfigChange[];

beforeEach(() => {
  db = new DatabaseSync(':memory:');
  admission = new Admission();
  admission.userId = 7;
  service = new ConfigService(new ConfigRepository({ db }), admission);
  changes = [];
  service.on('changed', (change) => changes.push(change));
});

test('missing and invalid values give the default', () => {
  service.set('sync.pollingIntervalSec', 0);
  service.set('project.7.includePatterns', ['*.pdf']);
  expect(service.get('sync.pollingIntervalSec')).toBe(0);
  expect(service.get('project.7.includePatterns')).toEqual(['*.pdf']);

  db.exec("INSERT INTO config VALUES ('account.7.sync.excludePatterns', '[4]')");
  expect(service.get('sync.excludePatterns')).toEqual([]);
  expect(service.get('project.8.pollingIntervalSec')).toBeNull();
  expect(service.get('notification.documentProcessingComplete')).toBe('always');
});

test('what one account allows holds for no other, and for nobody while nobody is signed in', () => {
  service.set('language', 'en');
  service.set('computerUse.mode', 'allow_all');
  admission.userId = 8;
  expect([service.get('computerUse.mode'), service.get('language')]).toEqual(['off', 'en']);
  service.set('computerUse.mode', 'ask');
  admission.userId = undefined;
  expect([service.get('computerUse.mode'), service.get('language')]).toEqual(['off', 'en']);
  expect(() => service.set('computerUse.mode', 'allow_all')).toThrow('Nobody is signed in');
  admission.userId = 7;
  expect(service.get('computerUse.mode')).toBe('allow_all');
});

test.each(['account.8.computerUse.mode', 'constructor', ''])('there is no setting "%s"', (key) => {
  expect(() => service.get(key as never)).toThrow('There is no setting');
  expect(() => service.set(key as never, 'allow_all' as never)).toThrow('There is no setting');
});

test('emits only actual changes', () => {
  const key = 'lastUpdateCheckInfo';
  service.set(key, { date: 'Mon', skippedVersion: '2' });
  service.set(key, { date: 'Mon', skippedVersion: '2' });
  service.set(key, { skippedVersion: '2', date: 'Mon' });
  expect(changes).toEqual([
    { key, value: { date: 'Mon', skippedVersion: '2' } },
    { key, value: { skippedVersion: '2', date: 'Mon' } },
  ]);
});

test("rejects values that JSON can't represent and keeps the old one", () => {
  service.set('language', 'en');
  for (const value of [undefined, 1n]) expect(() => service.set('language', value as never)).toThrow();
  expect(service.get('language')).toBe('en');
  expect(changes).toHaveLength(1);
});

test('invalid JSON throws an error that names the key', () => {
  db.exec("INSERT INTO config VALUES ('language', '{')");
  expect(() => service.get('language')).toThrow(
    expect.objectContaining({ code: ['Config', 'JsonParse'], meta: { key: 'language', raw: '{' } }),
  );
});

test('a change reaches every open window even if sending to one fails', () => {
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
