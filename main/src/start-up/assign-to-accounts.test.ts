import { mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { ConfigRepository } from '../core/config/config-repository.ts';
import { assignToAccounts } from './assign-to-accounts.ts';

let userData: string;
let db: DatabaseSync;

beforeEach(() => {
  userData = mkdtempSync(path.join(tmpdir(), 'assign-'));
  mkdirSync(path.join(userData, 'code/homes/0123456789ab'), { recursive: true });
  db = new DatabaseSync(':memory:');
  const config = new ConfigRepository({ db });
  for (const key of ['language', 'computerUse.mode', 'sync.excludePatterns']) config.set(key, '1');
});
afterEach(() => rmSync(userData, { recursive: true }));

test.each([
  ['the only account', [7, 7], ['account.7.computerUse.mode', 'account.7.sync.excludePatterns'], '7'],
  [
    'none of several, but for what keeps files back',
    [7, 8],
    ['account.7.sync.excludePatterns', 'account.8.sync.excludePatterns'],
    'unknown',
  ],
  ['nobody, where no account is known', [], [], 'unknown'],
])('what was stored for the whole computer goes to %s', (_name, userIds, keys, folder) => {
  db.exec('CREATE TABLE project (user_id INTEGER)');
  for (const userId of userIds) db.prepare('INSERT INTO project VALUES (?)').run(userId);
  assignToAccounts({ db }, userData);
  // A later account changes nothing any more.
  db.exec('DELETE FROM project; INSERT INTO project VALUES (9)');
  assignToAccounts({ db }, userData);
  const stored = db.prepare('SELECT key FROM config ORDER BY key').all();
  expect(stored.map(({ key }) => key)).toEqual([...keys, 'language']);
  expect(readdirSync(path.join(userData, 'code'))).toEqual([folder]);
  expect(readdirSync(path.join(userData, 'code', folder))).toEqual(['homes']);
});
