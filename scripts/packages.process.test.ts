import fs, {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { projectRoot } from './lib/project.ts';
import { isRunning } from './running/processes.ts';

const { findNode, installPackages } = await import(
  pathToFileURL(join(projectRoot, 'scripts/packages.mjs')).href
);

const { platform, arch } = process;
const lockedPackages = {
  '': { optionalDependencies: { 'node-here': '1.0.0', 'node-there': '1.0.0' } },
  'node_modules/builder': { version: '1.0.0', engines: { node: '>=99' } },
  'node_modules/builder-here': { version: '1.0.0', optional: true, os: [platform], libc: ['glibc'] },
  'node_modules/node-here': {
    version: '1.0.0',
    optional: true,
    os: [platform],
    cpu: [arch],
    bin: { node: 'node' },
  },
  'node_modules/node-there': { version: '1.0.0', optional: true, os: ['aix'], cpu: ['ppc64'] },
};

/** Of a project with a few packages, and an npm that "installs" them. */
let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'torvan-packages-'));
  onTestFinished(() => rmSync(root, { recursive: true, force: true, maxRetries: 10 }));
  writeFileSync(join(root, 'package.json'), '{}');
  writeFileSync(join(root, '.npmrc'), '');
  writeFileSync(join(root, 'package-lock.json'), JSON.stringify({ packages: lockedPackages }));
});

/** Has the shell find this program as npm. */
function npmIs(program: string): void {
  const folder = join(root, 'npm');
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'npm.cjs'), `const fs = require('node:fs');\n${program}`);
  writeFileSync(join(folder, 'npm.cmd'), `@"${process.execPath}" "%~dp0npm.cjs"\r\n`);
  writeFileSync(join(folder, 'npm'), `#!/bin/sh\nexec '${process.execPath}' '${folder}/npm.cjs'\n`, {
    mode: 0o755,
  });
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
}

const INSTALL_AS_OLD_NPM = `
  const { packages } = JSON.parse(fs.readFileSync('package-lock.json', 'utf8'));
  for (const [path, { version, engines, libc, os }] of Object.entries(packages)) {
    if (!path || engines || libc || os?.includes('aix')) delete packages[path];
    else {
      fs.mkdirSync(path, { recursive: true });
      fs.writeFileSync(path + '/package.json', '{}');
    }
  }
  fs.writeFileSync('node_modules/.package-lock.json', JSON.stringify({ packages }));
`;

test('an old npm installs all packages for this machine, and deleted ones are missed', async () => {
  npmIs(INSTALL_AS_OLD_NPM);
  expect(findNode(root)).toBeUndefined();
  await installPackages(root, new AbortController().signal);
  expect(findNode(root)).toBe(join(root, 'node_modules/node-here/node'));

  for (const name of ['builder', 'builder-here', 'node-here']) {
    rmSync(join(root, 'node_modules', name), { recursive: true });
    expect(findNode(root)).toBeUndefined();
    await installPackages(root, new AbortController().signal);
    expect(findNode(root)).toBeDefined();
  }
  await expect.poll(() => readdirSync(join(root, 'out/installations'))).toEqual([]);
});

test.runIf(platform === 'win32')('new packages wait for a virus scanner that reads them', async () => {
  npmIs(INSTALL_AS_OLD_NPM);
  const rename = vi.spyOn(fs, 'renameSync').mockImplementationOnce(() => {
    throw Object.assign(new Error('in use'), { code: 'EPERM' });
  });
  syncBuiltinESMExports();
  onTestFinished(() => {
    rename.mockRestore();
    syncBuiltinESMExports();
  });
  await installPackages(root, new AbortController().signal);
  expect(rename).toHaveBeenCalledTimes(2);
  expect(findNode(root)).toBeDefined();
});

test('an interrupted installation ends at once and leaves nothing half done', async () => {
  npmIs(
    `fs.mkdirSync('node_modules'); fs.writeFileSync('../../../npm.pid', String(process.pid)); setInterval(() => {}, 1000);`,
  );
  const stopping = new AbortController();
  const installation = installPackages(root, stopping.signal).catch((error: Error) => error);
  const pidFile = join(root, 'npm.pid');
  await expect.poll(() => existsSync(pidFile) && readFileSync(pidFile, 'utf8')).toBeTruthy();
  stopping.abort();
  await installation;
  const npm = Number(readFileSync(pidFile, 'utf8'));
  await expect.poll(() => isRunning(npm)).toBe(false);
  expect(existsSync(join(root, 'node_modules'))).toBe(false);
});

test('files that npm could not write to a full disk count', async () => {
  npmIs(
    `${INSTALL_AS_OLD_NPM}; console.error('npm warn tar TAR_ENTRY_ERROR ENOSPC: no space left on device');`,
  );
  await expect(installPackages(root, new AbortController().signal)).rejects.toThrow('The disk is full');
  expect(findNode(root)).toBeUndefined();
});
