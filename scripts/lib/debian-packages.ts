import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';

/** Another start may install packages, too, and so does the system by itself. */
const UNTIL_OTHERS_ARE_DONE = ['-o', 'DPkg::Lock::Timeout=600'];

/** Installs packages on Debian as root; returns false elsewhere and on errors. */
export function installOnDebian(...packages: string[]): boolean {
  if (process.getuid?.() !== 0 || !existsSync('/etc/debian_version')) return false;
  console.error(`Installing ${packages.join(', ')}…`);
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  for (const args of [
    ['update', '-q'],
    ['install', '-qy', '--no-install-recommends', ...packages],
  ]) {
    const { status, stderr } = spawnSync('apt-get', [...UNTIL_OTHERS_ARE_DONE, ...args], {
      env,
      encoding: 'utf8',
    });
    if (status === 0) continue;
    console.error(`apt-get ${args.join(' ')} failed:\n${stderr}`);
    return false;
  }
  return true;
}
