import { globSync } from 'node:fs';
import { join } from 'node:path';
import { build, type Plugin } from 'vite';
import { projectRoot } from './project.ts';

/** The main process as plain JavaScript, for the packaged application: in few files, since each one delays its start. */
export async function buildMain(): Promise<void> {
  await build({
    configFile: false,
    root: projectRoot,
    logLevel: 'warn',
    plugins: [threadsAsJavaScript()],
    // Taken in, because installers would get hundreds of files that nothing reads.
    ssr: { noExternal: ['@opencode/client', 'linguist-languages'] },
    build: {
      ssr: true,
      outDir: 'main/dist',
      emptyOutDir: false,
      target: 'esnext',
      minify: false,
      rolldownOptions: {
        input: ['main/src/index.ts', ...globSync('main/src/**/*-worker.ts', { cwd: projectRoot })].map(
          (file) => join(projectRoot, file),
        ),
        external: ['electron'],
        output: { entryFileNames: '[name].js', chunkFileNames: '[name].js' },
      },
    },
  });
}

/** A thread is started by the address of its file, which the bundler leaves as it stands; all lie in one folder now. */
function threadsAsJavaScript(): Plugin {
  return {
    name: 'threads-as-javascript',
    transform: (code) =>
      code.replace(
        /new URL\(['"](?:[^'"]*\/)?([^'"/]+)\.ts['"], import\.meta\.url\)/g,
        "new URL('./$1.js', import.meta.url)",
      ),
  };
}
