import { join } from 'node:path';
import { build } from 'vite';
import { developmentPagesFolder, projectRoot } from '../lib/project.ts';
import { buildChromiumShell, buildMain, buildService } from './build-programs.ts';

export const builders = {
  preload: () => buildPreload(),
  pages: buildPages,
  main: buildMain,
  chromiumShell: buildChromiumShell,
  service: buildService,
  control: buildControl,
  developmentPages: buildDevelopmentPages,
};

async function buildPages(): Promise<void> {
  await build({ configFile: join(projectRoot, 'renderer/vite.config.ts'), logLevel: 'warn' });
}

async function buildDevelopmentPages(): Promise<void> {
  await build({
    configFile: join(projectRoot, 'renderer/vite.config.ts'),
    mode: 'development',
    logLevel: 'error',
    build: { outDir: developmentPagesFolder, emptyOutDir: true },
  });
}

/** One file in the old module form: the only one that runs in a sandboxed page. */
export async function buildPreload(outDir = 'main/dist'): Promise<void> {
  await build({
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
  await build({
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
