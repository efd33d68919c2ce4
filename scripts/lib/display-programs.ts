import { spawnSync } from 'node:child_process';
import { installOnDebian } from './debian-packages.ts';

/** Programs and their Debian packages: a virtual X display, a window manager and simulated input. */
const PROGRAMS = { Xvfb: 'xvfb', openbox: 'openbox', xdotool: 'xdotool' };

/** Installs missing programs on Debian as root; elsewhere prints which tests are skipped without them. */
export function ensureDisplayPrograms(): void {
  if (process.platform !== 'linux' || hasDisplayPrograms()) return;
  if (installOnDebian(...Object.values(PROGRAMS))) return;
  const names = Object.values(PROGRAMS).join(', ');
  console.log(`Tests with keyboard and mouse input are skipped, because they need ${names}.`);
}

export function hasDisplayPrograms(): boolean {
  if (process.platform !== 'linux') return false;
  return Object.keys(PROGRAMS).every((name) => spawnSync(name, ['--version']).error === undefined);
}
