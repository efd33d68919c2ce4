// Runs a command of the project: installs what is missing first, then goes on with the Node.js
// version that the project brings. Plain JavaScript, since any Node.js from version 20 may start it.
import { spawn, spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { constants } from 'node:os';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const windows = process.platform === 'win32';
const [command, ...args] = process.argv.slice(2);

if (!isInstalled()) {
  console.error('Installing packages…');
  const install = spawnSync('npm', ['ci', '--no-fund', '--no-audit', '--loglevel=error'], {
    cwd: root,
    stdio: ['ignore', 'ignore', 'inherit'],
    shell: windows,
  });
  if (install.status !== 0) {
    console.error('The packages could not be installed (npm ci).');
    process.exit(1);
  }
}

const tools = join(root, 'node_modules/.bin');
const node = join(root, 'node_modules/node/bin', windows ? 'node.exe' : 'node');
const child = spawn(
  node,
  ['--disable-warning=ExperimentalWarning', join(root, `scripts/commands/${command}.ts`), ...args],
  { cwd: root, stdio: 'inherit', env: { ...process.env, PATH: `${tools}${delimiter}${process.env.PATH}` } },
);
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal));
if (process.env.npm_lifecycle_event) {
  // npm hands a signal only to the shell that stands between it and this process, and that ends without a word.
  const shell = process.ppid;
  setInterval(() => process.ppid !== shell && child.kill(), 250).unref();
}
child.on('exit', (code, signal) => process.exit(code ?? 128 + constants.signals[signal]));

/** Every package of the lock file is there in its version, but for those of other platforms. */
function isInstalled() {
  const installedFile = join(root, 'node_modules/.package-lock.json');
  if (!existsSync(installedFile)) return false;
  const wanted = packagesOf(join(root, 'package-lock.json'));
  const installed = packagesOf(installedFile);
  return Object.entries(wanted).every(
    ([path, entry]) => path === '' || entry.optional || installed[path]?.version === entry.version,
  );
}

function packagesOf(lockFile) {
  return JSON.parse(readFileSync(lockFile, 'utf8')).packages;
}
