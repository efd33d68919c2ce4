import { spawnSync } from 'node:child_process';
import { globSync } from 'node:fs';
import { basename } from 'node:path';
import { projectRoot } from '../lib/project.ts';

/** One after the other, since each wants the whole machine. A name chooses one. */
const [name] = process.argv.slice(2);
const files = globSync('bench/*.ts', { cwd: projectRoot }).filter(
  (file) => !name || basename(file, '.ts') === name,
);

// Some measure parts of the main process, which import Electron.
const options = ['--disable-warning=ExperimentalWarning', '--import=./chromium-shell/stand-in.mjs'];
for (const file of files.sort()) {
  console.log(`\n${basename(file, '.ts')}`);
  const { status } = spawnSync(process.execPath, [...options, file], {
    cwd: projectRoot,
    stdio: 'inherit',
  });
  if (status !== 0) process.exitCode = 1;
}
