import { globSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { build as viteBuild } from 'vite';
import { buildMain } from './build-main.ts';
import { developmentPagesFolder, projectRoot } from './project.ts';

const preloadSources = [
  'main/src/preload.ts',
  'main/src/core/ipc/page-bridge.ts',
  'shared/src/**/*.ts',
  'scripts/lib/build.ts',
];
const pageSources = [
  'renderer/**/*.{ts,tsx,js,css,html,svg}',
  'shared/src/**/*.{ts,json}',
  'package-lock.json',
];

const mainSources = ['main/src/**/*.ts', 'shared/src/**/*.{ts,json}', 'scripts/lib/build-main.ts'];
const controlSources = ['e2e/shell/*.ts', 'chromium-shell/system/dialog/*.ts', 'scripts/lib/build.ts'];

/**
 * Builds the pages, the script that runs before them, the main process and what lets walks control it, each only
 * when its sources have changed.
 */
export async function build({ withDevelopmentPages = false } = {}): Promise<void> {
  const { NODE_ENV } = process.env;
  await Promise.all([
    whenChanged('main/dist/preload.stamp', preloadSources, buildPreload),
    whenChanged('renderer/dist/pages.stamp', pageSources, buildPages),
    withDevelopmentPages &&
      whenChanged(
        'out/development-pages/pages.stamp',
        [...pageSources, 'service/samples/**/*.*'],
        buildDevelopmentPages,
      ),
    whenChanged('main/dist/main.stamp', mainSources, buildMain),
    whenChanged('e2e/dist/control.stamp', controlSources, buildControl),
  ]);
  // Vite leaves "production" there, and tests that are started from here would load the pages' libraries without
  // their test helpers.
  if (NODE_ENV === undefined) delete process.env.NODE_ENV;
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

async function whenChanged(stampFile: string, sources: string[], run: () => Promise<void>): Promise<void> {
  const stamp = join(projectRoot, stampFile);
  const state = stateOf(sources);
  if (readIfThere(stamp) === state) return;
  await run();
  mkdirSync(dirname(stamp), { recursive: true });
  writeFileSync(stamp, state);
}

function stateOf(patterns: string[]): string {
  const files = globSync(patterns, {
    cwd: projectRoot,
    exclude: ['**/node_modules/**', '**/dist/**', '**/*.test.*'],
  });
  return files
    .sort()
    .map((file) => {
      const { mtimeMs, size } = statSync(join(projectRoot, file));
      return `${file} ${mtimeMs} ${size}`;
    })
    .join('\n');
}

function readIfThere(file: string): string | undefined {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return undefined;
  }
}
