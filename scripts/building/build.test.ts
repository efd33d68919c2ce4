import { mkdirSync, mkdtempSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { describeSource } from './build.ts';

test('whatever changes in the sources leads to a new build, but no test and nothing built', () => {
  const folder = mkdtempSync(join(tmpdir(), 'torvan-sources-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const place = (name: string) => join(folder, name);
  for (const name of ['deep/deeper', 'dist']) mkdirSync(place(name), { recursive: true });
  writeFileSync(place('deep/deeper/a.ts'), 'a');
  const hasChangedAfter = (act: () => void) => {
    const before = describeSource(folder);
    act();
    return describeSource(folder) !== before;
  };
  const noted = [
    () => writeFileSync(place('deep/deeper/a.ts'), 'longer'),
    () => utimesSync(place('deep/deeper/a.ts'), 1, 1),
    () => writeFileSync(place('b.ts'), 'b'),
    () => renameSync(place('b.ts'), place('deep/b.ts')),
    () => rmSync(place('deep/b.ts')),
  ];
  expect(noted.map(hasChangedAfter)).toEqual(noted.map(() => true));
  expect(hasChangedAfter(() => writeFileSync(place('dist/built.js'), 'built'))).toBe(false);
  expect(hasChangedAfter(() => writeFileSync(place('deep/a.test.ts'), 'test'))).toBe(false);
});
