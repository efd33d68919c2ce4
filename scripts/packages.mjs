// Looks for the project's packages and installs them. Plain JavaScript, since any Node.js runs it.
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

const LOCK_FILE = 'package-lock.json';
const SCANNED_WITHIN_MS = 60_000;

/** Whatever the user's own settings leave out. */
const INSTALL =
  'npm ci --include=dev --include=optional --ignore-scripts --no-fund --no-audit --loglevel=warn';

/** The Node.js that the project brings, once every package is there in the version of the lock file. */
export function findNode(root) {
  const lists = [LOCK_FILE, 'node_modules/.package-lock.json'].map((name) => join(root, name));
  if (!existsSync(lists[1])) return undefined;
  const { node, paths } = compareLists(root, lists);
  // The lists alone would not do: they may stay when folders are deleted.
  const isThere = (path) => existsSync(`${root}/${path}/package.json`);
  return node && paths.every(isThere) ? join(root, node) : undefined;
}

/** Every command waits for this, and reading both lists takes longer than all else. */
function compareLists(root, lists) {
  const states = lists.map((file) => statSync(file)).map(({ mtimeMs, size }) => `${mtimeMs} ${size}`);
  const state = [process.platform, process.arch, ...states].join();
  const keptFile = join(root, 'out/packages.json');
  const kept = readKept(keptFile);
  if (kept?.state === state) return kept;
  const [wanted, installed] = lists.map(readPackages);
  const paths = Object.keys(wanted).filter((path) => path && isNeeded(wanted[path]));
  const isComplete = paths.every((path) => installed[path]?.version === wanted[path].version);
  const own = ownNode(wanted);
  const compared = { state, node: isComplete && own ? `${own}/${wanted[own].bin.node}` : undefined, paths };
  mkdirSync(join(root, 'out'), { recursive: true });
  writeFileSync(keptFile, JSON.stringify(compared));
  return compared;
}

/** Nothing of what an interrupted start has written half. */
function readKept(file) {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return undefined;
  }
}

/**
 * Installs the packages beside those that are there and puts them in place at the end, so that nobody finds half of
 * them: neither after an interruption nor in a second start meanwhile. Throws an error with the reason if that fails.
 */
export async function installPackages(root, stopping) {
  const installations = join(root, 'out/installations');
  mkdirSync(installations, { recursive: true });
  removeAbandoned(installations);
  const fresh = mkdtempSync(join(installations, `${process.pid}-`));
  try {
    for (const name of ['package.json', '.npmrc']) copyFileSync(join(root, name), join(fresh, name));
    writeFileSync(join(fresh, LOCK_FILE), JSON.stringify(lockForAnyNpm(root)));
    await runNpm(fresh, stopping);
    await putInPlace(fresh, root, stopping);
  } finally {
    removeMeanwhile(fresh);
  }
}

/**
 * npm leaves out optional packages that do not run on its own Node.js, though here they run on the project's; and some
 * versions of npm never recognise the system's C library.
 */
function lockForAnyNpm(root) {
  const lock = JSON.parse(readFileSync(join(root, LOCK_FILE), 'utf8'));
  if (!ownNode(lock.packages)) {
    throw new Error(
      `Torvan can't be built on ${process.platform}-${process.arch}: there is no Node.js for it.`,
    );
  }
  for (const wanted of Object.values(lock.packages)) {
    delete wanted.engines;
    if (isForThisMachine(wanted)) delete wanted.libc;
  }
  return lock;
}

async function runNpm(folder, stopping) {
  const isWindows = process.platform === 'win32';
  const npm = spawn(INSTALL, {
    cwd: folder,
    stdio: ['ignore', 'ignore', 'pipe'],
    // Windows finds npm only through a shell.
    shell: true,
    // With a group of its own, npm ends together with its shell.
    detached: !isWindows,
  });
  const endNpm = () => {
    if (isWindows) spawnSync('taskkill', ['/pid', `${npm.pid}`, '/t', '/f']);
    else process.kill(-npm.pid, 'SIGKILL');
  };
  stopping.addEventListener('abort', endNpm);
  let complaints = '';
  npm.stderr.setEncoding('utf8').on('data', (text) => {
    complaints += text;
  });
  const [status] = await once(npm, 'close');
  stopping.removeEventListener('abort', endNpm);
  // Of files that did not fit, npm only warns.
  if (complaints.includes('ENOSPC')) throw new Error('The disk is full. The packages take 1.5 GB.');
  if (status === 0) return;
  const errors = complaints.replace(/^npm warn .*\n/gim, '');
  throw new Error(`${errors}The packages could not be installed (npm ci).`);
}

async function putInPlace(fresh, root, stopping) {
  const place = join(root, 'node_modules');
  // Another start was faster.
  if (findNode(root)) return;
  try {
    if (existsSync(place)) renameSync(place, join(fresh, 'replaced'));
    await renameFresh(join(fresh, 'node_modules'), place, stopping);
  } catch (error) {
    if (stopping.aborted || findNode(root)) return;
    throw new Error(
      `${place} can't be replaced (${error.code}): end what uses it, and keep it on the project's disk.`,
    );
  }
}

/** On Windows a folder can't be renamed while a virus scanner reads one of its new files. */
async function renameFresh(from, to, stopping) {
  const end = performance.now() + SCANNED_WITHIN_MS;
  for (;;) {
    try {
      return renameSync(from, to);
    } catch (error) {
      const isHeld = process.platform === 'win32' && /EPERM|EBUSY|EACCES/.test(error.code);
      // Another start may have been faster.
      if (!isHeld || existsSync(to) || performance.now() > end) throw error;
    }
    await wait(300, undefined, { signal: stopping });
  }
}

/** What was killed leaves its folder, named after its process. */
function removeAbandoned(installations) {
  for (const name of readdirSync(installations)) {
    if (!isRunning(Number.parseInt(name, 10))) removeMeanwhile(join(installations, name));
  }
}

/** Thousands of files take a busy disk many seconds, and nobody has to wait for that. */
function removeMeanwhile(folder) {
  const program = 'fs.rmSync(process.argv[1], { recursive: true, force: true, maxRetries: 10 })';
  const options = { detached: true, stdio: 'ignore', windowsHide: true };
  spawn(process.execPath, ['-e', program, folder], options).unref();
}

function isRunning(processId) {
  try {
    return process.kill(processId, 0);
  } catch (error) {
    return error.code === 'EPERM';
  }
}

function ownNode(wanted) {
  return Object.keys(wanted[''].optionalDependencies)
    .map((name) => `node_modules/${name}`)
    .find((path) => isForThisMachine(wanted[path]));
}

/** npm may leave out optional packages, but those with programs for this machine are used. */
function isNeeded(wanted) {
  return !wanted.optional || (wanted.os !== undefined && isForThisMachine(wanted));
}

function isForThisMachine({ os = process.platform, cpu = process.arch, libc = 'glibc' }) {
  return os.includes(process.platform) && cpu.includes(process.arch) && libc.includes('glibc');
}

function readPackages(lockFile) {
  return JSON.parse(readFileSync(lockFile, 'utf8')).packages;
}
