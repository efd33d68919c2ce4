import { spawnSync } from 'node:child_process';
import { installOnDebian } from './debian-packages.ts';

/** A display that nobody sees, a window manager, and a person's hands. Other systems have no use for them. */
const PROGRAMS = { Xvfb: 'xvfb', openbox: 'openbox', xdotool: 'xdotool' };

/** Installs them as Chromium is installed; elsewhere says what the tests leave out without them. */
export function ensureDisplayPrograms(): void {
  if (process.platform !== 'linux' || hasDisplayPrograms()) return;
  if (installOnDebian(...Object.values(PROGRAMS))) return;
  const names = Object.values(PROGRAMS).join(', ');
  console.log(`No test works the windows with a real keyboard and mouse here: that takes ${names}.`);
}

export function hasDisplayPrograms(): boolean {
  if (process.platform !== 'linux') return false;
  return Object.keys(PROGRAMS).every((name) => spawnSync(name, ['--version']).error === undefined);
}
