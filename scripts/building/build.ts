import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { lstatSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { Obstacle } from '../lib/obstacle.ts';
import { projectRoot } from '../lib/project.ts';
import { takeTurn } from '../lib/turn.ts';
import type { builders } from './builders.ts';

/** Files, or folders with all that lies in them. */
const preloadSources = [
  'main/src/preload.ts',
  'main/src/core/ipc/page-bridge.ts',
  'shared/src',
  'scripts/building/builders.ts',
];
const pageSources = ['renderer', 'shared/src', 'package-lock.json'];
const mainSources = ['main/src', 'shared/src', 'package-lock.json', 'scripts/building/build-programs.ts'];
const shellSources = ['chromium-shell', 'package-lock.json', 'scripts/building/build-programs.ts'];
const serviceSources = [
  'service/src',
  'shared/src',
  'package-lock.json',
  'scripts/building/build-programs.ts',
];
const controlSources = ['e2e/shell', 'chromium-shell/system/dialog', 'scripts/building/builders.ts'];

const NO_SOURCE = /^dist$|\.test\./;

interface Part {
  name: keyof typeof builders;
  /** Keeps the state of the sources from which it was built last. */
  stamp: string;
  sources: string[];
}

const parts: Part[] = [
  { name: 'preload', stamp: 'main/dist/preload.stamp', sources: preloadSources },
  { name: 'pages', stamp: 'renderer/dist/pages.stamp', sources: pageSources },
  { name: 'main', stamp: 'main/dist/main.stamp', sources: mainSources },
  { name: 'chromiumShell', stamp: 'chromium-shell/dist/shell.stamp', sources: shellSources },
  { name: 'service', stamp: 'service/dist/service.stamp', sources: serviceSources },
  { name: 'control', stamp: 'e2e/dist/control.stamp', sources: controlSources },
];
const developmentPages: Part = {
  name: 'developmentPages',
  stamp: 'out/development-pages/pages.stamp',
  sources: [...pageSources, 'service/samples'],
};

/**
 * Builds the pages, the script that runs before them, the programs and what lets walks control them, each only when
 * its sources have changed.
 */
export async function build({ withDevelopmentPages = false } = {}): Promise<void> {
  const wanted = withDevelopmentPages ? [...parts, developmentPages] : parts;
  if (outdatedAmong(wanted).length > 0) await buildOutdated(wanted);
}

/** The names of the parts whose sources have changed since they were built. */
export const findOutdated = () => outdatedAmong(parts).map(({ name }) => name);

async function buildOutdated(wanted: Part[]): Promise<void> {
  using _turn = takeTurn(join(projectRoot, 'out/build.lock'));
  const outdated = outdatedAmong(wanted);
  if (outdated.length === 0) return;
  console.error('Building…');
  await buildApart(outdated);
  for (const { stamp, state } of outdated) {
    mkdirSync(dirname(stamp), { recursive: true });
    writeFileSync(stamp, state);
  }
}

/** In a process of its own: the bundler would leave a gigabyte of memory taken for as long as the application runs. */
async function buildApart(outdated: Part[]): Promise<void> {
  const args = ['scripts/command.ts', 'build-parts', ...outdated.map(({ name }) => name)];
  const child = spawn(process.execPath, args, {
    cwd: projectRoot,
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  });
  const [code] = await once(child, 'exit');
  if (code !== 0) throw new Obstacle('Torvan could not be built.');
}

function outdatedAmong(wanted: Part[]) {
  // Several parts have sources in common.
  const states = new Map<string, string>();
  const stateOf = (source: string) => {
    const state = states.get(source) ?? describeSource(join(projectRoot, source));
    states.set(source, state);
    return state;
  };
  return wanted
    .map((part) => ({
      ...part,
      stamp: join(projectRoot, part.stamp),
      state: part.sources.map(stateOf).join('\n'),
    }))
    .filter(({ stamp, state }) => readIfThere(stamp) !== state);
}

/** Every start waits for this. `readdirSync` would take three times as long to go through all folders itself. */
export function describeSource(path: string): string {
  const stats = lstatSync(path, { throwIfNoEntry: false });
  if (!stats?.isDirectory()) return `${path} ${stats?.mtimeMs} ${stats?.size}`;
  return readdirSync(path)
    .filter((name) => !NO_SOURCE.test(name))
    .map((name) => describeSource(`${path}/${name}`))
    .join('\n');
}

function readIfThere(file: string): string | undefined {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return undefined;
  }
}
