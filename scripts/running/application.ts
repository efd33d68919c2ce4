import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { BuildSettings } from '#shared/settings/build-settings.ts';
import { Obstacle } from '../lib/obstacle.ts';
import { projectRoot } from '../lib/project.ts';

export interface LaunchOptions {
  userData: string;
  settings: Partial<BuildSettings>;
  args?: string[];
  env?: NodeJS.ProcessEnv;
  /** The built main module to run, as the packaged application does, where the sources would do. */
  program?: string;
  /** A script to load before the application, in the old module form. */
  preload?: string;
  stdio?: 'inherit' | 'pipe';
}

/** The key of a language model stands in them, and the application runs commands. */
const ofService = { TORVAN_MODEL_API_KEY: undefined, TORVAN_SERVICE_SETTINGS: undefined };

/** Starts the application: on Electron, or from its sources on an installed Chromium. */
export function launchApplication(options: LaunchOptions): ChildProcess {
  const { userData, settings, args = [], env, stdio = 'inherit' } = options;
  const [program, ...entry] = runsOnElectron() ? onElectron(options) : onChromium(options);
  return spawn(program, [...entry, `--user-data-dir=${userData}`, ...args], {
    cwd: projectRoot,
    env: { ...process.env, ...ofService, TORVAN_SETTINGS: JSON.stringify(settings), ...env },
    stdio: ['ignore', stdio, stdio],
  });
}

/** Windows and macOS always do; elsewhere TORVAN_ELECTRON=1 asks for it. */
export function runsOnElectron(): boolean {
  return process.env.TORVAN_ELECTRON === '1' || process.platform === 'win32' || process.platform === 'darwin';
}

/** Downloads it where it is missing; answers with its program. */
export function ensureElectron(): string {
  const folder = join(projectRoot, 'node_modules/electron');
  const pathFile = join(folder, 'path.txt');
  if (!existsSync(pathFile)) {
    console.error('Downloading Electron…');
    const { status } = spawnSync(process.execPath, [join(folder, 'install.js')], { stdio: 'inherit' });
    if (status !== 0) throw new Obstacle('Electron could not be downloaded.');
  }
  return join(folder, 'dist', readFileSync(pathFile, 'utf8'));
}

/** From the project's folder. */
export const BUILT_PROGRAM = 'main/dist/index.js';

type Command = [program: string, ...args: string[]];

function onElectron({ preload }: LaunchOptions): Command {
  return [
    ensureElectron(),
    ...(preload ? ['--require', preload] : []),
    // Linux lets Electron's sandbox run only where root has set it up.
    ...(process.platform === 'linux' ? ['--no-sandbox'] : []),
    projectRoot,
  ];
}

function onChromium({ program = 'main/src/index.ts', preload }: LaunchOptions): Command {
  return [
    process.execPath,
    '--disable-warning=ExperimentalWarning',
    `--import=./chromium-shell/${program === BUILT_PROGRAM ? 'dist/register.js' : 'register.mjs'}`,
    ...(preload ? [`--import=${preload}`] : []),
    program,
  ];
}
