import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { queryApart } from './query-apart.ts';

const order = (sql: string, maxMs: number) => {
  const folder = mkdtempSync(join(tmpdir(), 'torvan-query-'));
  return { folder, documents: '[]', sql, maxRows: 3, maxMs };
};
const countUp = 'with recursive n(i) as (select 1 union all select i + 1 from n)';

test('a query that never ends is ended when its time is up, or when nobody waits for it any more', async () => {
  const few = await queryApart(order(`${countUp} select i from n`, 600_000), new AbortController().signal);
  expect(few).toMatchObject({ rows: [[1], [2], [3]], hasMore: true });

  const endless = order(`${countUp} select count(*) from n`, 1000);
  await expect(queryApart(endless, new AbortController().signal)).rejects.toThrow('takes too long');

  const stop = new AbortController();
  const unwanted = queryApart({ ...endless, maxMs: 600_000 }, stop.signal);
  stop.abort();
  await expect(unwanted).rejects.toThrow('aborted');
});
