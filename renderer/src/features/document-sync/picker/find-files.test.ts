/*
 * Checks that findByName ranks its matches before it cuts them to 100: of 202 matching paths,
 * PLAN.docx is given last yet comes out first.
 */
import { expect, test, vi } from 'vitest';
import { buildFileTreeFromEntries } from '../tree/build.ts';
import { findByName } from './find-files.ts';

// Its separator parts the paths.
vi.hoisted(() => vi.stubGlobal('platform', 'linux'));

test('what is called as it was typed comes first, however many names begin so', async () => {
  // Twice the limit, so these names alone could fill the result.
  const longer = Array.from({ length: 200 }, (_, i) => `plan ${i}.pdf`);
  const paths = ['a plan.pdf', ...longer, 'PLAN.docx'];
  const tree = await buildFileTreeFromEntries(paths.map((path) => ({ path, isFolder: false })));
  const found = await findByName(tree, 'plan', new AbortController().signal);
  expect(found.slice(0, 2).map(({ path }) => path)).toEqual(['PLAN.docx', 'plan 0.pdf']);
  expect(found).toHaveLength(100);
});
