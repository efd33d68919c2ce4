import { expect, test } from 'vitest';
import { SimilaritySearches } from './similarity-searches.ts';

const searches = new SimilaritySearches();
const hello = { startIndex: 0, endIndex: 1, score: 1 };

test('searches run in parallel and in sequence', async () => {
  const searchHello = () => searches.runSearchInWorker({ items: ['hello'], searchText: 'hello' });
  const names = searches.runFileNameSearchInWorker({ items: ['a', 'hello.txt'], searchText: 'hello' });
  expect(await Promise.all([searchHello(), searchHello(), names])).toMatchObject([
    [hello],
    [hello],
    [{ index: 1 }],
  ]);
  expect(await searchHello()).toMatchObject([hello]);
});

test('a failed search does not affect others', async () => {
  const broken = searches.runSearchInWorker({ items: [1 as never], searchText: 'hello' });
  const working = searches.runSearchInWorker({ items: ['hello'], searchText: 'hello' });
  await expect(broken).rejects.toThrow('normalize');
  expect(await working).toMatchObject([hello]);
});
