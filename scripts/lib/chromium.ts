import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { findChromium } from '#chromium-shell/browser/find-chromium.ts';

/** On Debian as root it is installed; elsewhere the user is told how to. */
export function ensureChromium(): string {
  const found = findChromium() ?? (canInstall() ? install() : undefined);
  if (!found) {
    throw new Error(
      'Torvan needs Chromium, Chrome or Edge here: install one (on Debian or Ubuntu "apt install chromium") or name its program in TORVAN_CHROMIUM.',
    );
  }
  return found;
}

function canInstall(): boolean {
  return process.getuid?.() === 0 && existsSync('/etc/debian_version');
}

function install(): string | undefined {
  console.error('Installing Chromium…');
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  for (const args of [
    ['update', '-q'],
    ['install', '-qy', '--no-install-recommends', 'chromium', 'fonts-noto-cjk'],
  ]) {
    const { status, stderr } = spawnSync('apt-get', args, { env, encoding: 'utf8' });
    if (status !== 0)
      throw new Error(`Chromium could not be installed (apt-get ${args.join(' ')}):\n${stderr}`);
  }
  return findChromium();
}
