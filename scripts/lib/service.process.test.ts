import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startService } from './service.ts';

test('a service with a damaged database is never ready', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'torvan-damaged-'));
  writeFileSync(join(folder, 'service.db'), 'This is no database.'.repeat(100));
  const { ready, stop } = await startService(folder, { print() {} });
  await expect(ready).rejects.toThrow('did not start');
  await stop();
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
});
