import { spawnSync } from 'node:child_process';
import { globSync } from 'node:fs';
import { basename } from 'node:path';
import { projectRoot } from '../lib/project.ts';

/** One after the other, since each wants the whole machine. A name chooses one. */
const [name] = process.argv.slice(2);
const files = globSync('bench/*.ts', { cwd: projectRoot }).filter(
  (file) => !name || basename(file, '.ts') === name,
);

for (const file of files.sort()) {
  console.log(`\n${basename(file, '.ts')}`);
  const { status } = spawnSync(process.execPath, ['--disable-warning=ExperimentalWarning', file], {
    cwd: projectRoot,
    stdio: 'inherit',
  });
  if (status !== 0) process.exitCode = 1;
}
