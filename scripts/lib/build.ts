import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import type { InlineConfig } from 'vite';
import { developmentPagesFolder, projectRoot } from './project.ts';
import { takeTurn } from './turn.ts';

/** Files, or folders with all that lies in them. */
const preloadSources = [
  'main/src/preload.ts',
  'main/src/core/ipc/page-bridge.ts',
  'shared/src',
  'scripts/lib/build.ts',
];
const pageSources = ['renderer', 'shared/src', 'package-lock.json'];
const mainSources = ['main/src', 'shared/src', 'scripts/lib/build-main.ts'];
const controlSources = ['e2e/shell', 'chromium-shell/system/dialog', 'scripts/lib/build.ts'];

const NO_SOURCES = /(^|[\\/])dist[\\/]|\.test\./;

interface Part {
  /** Keeps the state of the sources from which it was built last. */
  stamp: string;
  sources: string[];
  run(): Promise<void>;
}

const parts: Part[] = [
  { stamp: 'main/dist/preload.stamp', sources: preloadSources, run: () => buildPreload() },
  { stamp: 'renderer/dist/pages.stamp', sources: pageSources, run: buildPages },
  {
    stamp: 'main/dist/main.stamp',
    sources: mainSources,
    run: async () => (await import('./build-main.ts')).buildMain(),
  },
  { stamp: 'e2e/dist/control.stamp', sources: controlSources, run: buildControl },
];
const developmentPages: Part = {
  stamp: 'out/development-pages/pages.stamp',
  sources: [...pageSources, 'service/samples'],
  run: buildDevelopmentPages,
};

/**
 * Builds the pages, the script that runs before them, the main process and what lets walks control it, each only
 * when its sources have changed.
 */
export async function build({ withDevelopmentPages = false } = {}): Promise<void> {
  const wanted = withDevelopmentPages ? [...parts, developmentPages] : parts;
  if (outdatedAmong(wanted).length === 0) return;
  using _turn = takeTurn(join(projectRoot, 'out/build.lock'));
  const outdated = outdatedAmong(wanted);
  if (outdated.length > 0) console.error('Building…');
  const { NODE_ENV } = process.env;
  await Promise.all(
    outdated.map(async ({ stamp, state, run }) => {
      await run();
      mkdirSync(dirname(stamp), { recursive: true });
      writeFileSync(stamp, state);
    }),
  );
  // Vite leaves "production" there, and tests that are started from here would load the pages' libraries without
  // their test helpers.
  if (NODE_ENV === undefined) delete process.env.NODE_ENV;
}

function outdatedAmong(wanted: Part[]) {
  return wanted
    .map((part) => ({ ...part, stamp: join(projectRoot, part.stamp), state: stateOf(part.sources) }))
    .filter(({ stamp, state }) => readIfThere(stamp) !== state);
}

/** Most starts build nothing, and then do without the bundler, which takes a while to load. */
async function viteBuild(config: InlineConfig): Promise<void> {
  const { build: runBundler } = await import('vite');
  await runBundler(config);
}

async function buildPages(): Promise<void> {
  await viteBuild({ configFile: join(projectRoot, 'renderer/vite.config.ts'), logLevel: 'warn' });
}

async function buildDevelopmentPages(): Promise<void> {
  await viteBuild({
    configFile: join(projectRoot, 'renderer/vite.config.ts'),
    mode: 'development',
    logLevel: 'error',
    build: { outDir: developmentPagesFolder, emptyOutDir: true },
  });
}

/** One file in the old module form: the only one that runs in a sandboxed page. */
export async function buildPreload(outDir = 'main/dist'): Promise<void> {
  await viteBuild({
    configFile: false,
    root: projectRoot,
    logLevel: 'warn',
    build: {
      outDir,
      emptyOutDir: false,
      target: 'esnext',
      minify: false,
      lib: { entry: 'main/src/preload.ts', formats: ['cjs'], fileName: () => 'preload.cjs' },
      rolldownOptions: { external: ['electron'] },
    },
  });
}

/** One file in the old module form: the only one that Electron loads before the application. */
async function buildControl(): Promise<void> {
  await viteBuild({
    configFile: false,
    root: projectRoot,
    logLevel: 'warn',
    build: {
      ssr: 'e2e/shell/control-server.ts',
      outDir: 'e2e/dist',
      target: 'esnext',
      minify: false,
      rolldownOptions: { external: ['electron'], output: { format: 'cjs', entryFileNames: '[name].cjs' } },
    },
  });
}

function stateOf(sources: string[]): string {
  return sources
    .flatMap((source) => filesIn(join(projectRoot, source)))
    .filter((file) => !NO_SOURCES.test(relative(projectRoot, file)))
    .map((file) => {
      const { mtimeMs, size } = statSync(file);
      return `${file} ${mtimeMs} ${size}`;
    })
    .join('\n');
}

function filesIn(source: string): string[] {
  if (statSync(source).isFile()) return [source];
  return readdirSync(source, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name));
}

function readIfThere(file: string): string | undefined {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return undefined;
  }
}
