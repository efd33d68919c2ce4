import { spawnSync } from 'node:child_process';
import { globSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { installOnDebian } from './debian-packages.ts';

/** Programs and their Debian packages: a virtual X display, a window manager and simulated input. */
const PROGRAMS = { Xvfb: 'xvfb', openbox: 'openbox', xdotool: 'xdotool' };

/**
 * For tests of computer use: D-Bus, accessibility, a GTK application with Korean text, and text recognition.
 */
const DESKTOP_PACKAGES = [
  'dbus-daemon',
  'at-spi2-core',
  'gir1.2-atspi-2.0',
  'gir1.2-gtk-3.0',
  'adwaita-icon-theme',
  'fonts-nanum',
  'python3-gi-cairo',
  'python3-xlib',
  'tesseract-ocr',
  'tesseract-ocr-kor',
];
const USE_MODULES = `
import gi, cairo, Xlib
gi.require_version("Atspi", "2.0")
gi.require_version("Gtk", "3.0")
from gi.repository import Atspi, Gtk
`;

/** Programs and their Debian packages: the coding agent works with them, and its programs are ended with `ps`. */
const CODING_PROGRAMS = { git: 'git', curl: 'curl', ps: 'procps' };

/** Installs missing programs on Debian as root; elsewhere prints which tests are skipped without them. */
export function ensureTestPrograms(): void {
  ensure('Tests of the coding agent', hasCodingPrograms, Object.values(CODING_PROGRAMS));
  if (process.platform !== 'linux') return;
  ensure('Tests of business databases on PostgreSQL', () => postgresFolder() !== undefined, ['postgresql']);
  ensure('Tests with keyboard and mouse input', hasDisplayPrograms, Object.values(PROGRAMS));
  ensure('Tests of computer use', hasDesktopPrograms, DESKTOP_PACKAGES);
}

export function hasCodingPrograms(): boolean {
  return canListProcesses() && isInstalled('git') && isInstalled('curl');
}

/** Begins a command that may mount disks, which only it sees. On Linux everybody may do so in a name space of their own. */
export const mounting = ['unshare', '--user', '--map-root-user', '--mount'] as const;

export function canMount(): boolean {
  const [program, ...args] = mounting;
  const tried = [...args, 'mount', '-t', 'tmpfs', 'tmpfs', tmpdir()];
  return process.platform === 'linux' && spawnSync(program, tried).status === 0;
}

/** Windows has other means than `ps`. */
export function canListProcesses(): boolean {
  return process.platform === 'win32' || isInstalled('ps');
}

export function hasDisplayPrograms(): boolean {
  return process.platform === 'linux' && Object.keys(PROGRAMS).every(isInstalled);
}

export function hasDesktopPrograms(): boolean {
  if (!hasDisplayPrograms() || !['dbus-daemon', 'tesseract'].every(isInstalled)) return false;
  return spawnSync('/usr/bin/python3', ['-c', USE_MODULES]).status === 0;
}

/** Where the programs of the newest PostgreSQL lie. Debian keeps them off the path. */
export function postgresFolder(): string | undefined {
  return globSync('/usr/lib/postgresql/*/bin').sort().at(-1);
}

function ensure(tests: string, isThere: () => boolean, packages: string[]): void {
  if (isThere() || installOnDebian(...packages)) return;
  console.log(`${tests} are skipped, because they need ${packages.join(', ')}.`);
}

function isInstalled(program: string): boolean {
  return spawnSync(program, ['--version']).error === undefined;
}
