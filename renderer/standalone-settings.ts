import type { Plugin } from 'vite';
import { productionSettings } from '../shared/src/settings/build-settings.ts';

const source = JSON.stringify(productionSettings);

/** Answers for the settings where the application, which hands them to its pages, does not run. */
export function standaloneSettings(): Plugin {
  return {
    name: 'standalone-settings',
    configureServer(server) {
      server.middlewares.use('/build-settings.json', (_request, response) => response.end(source));
    },
    generateBundle() {
      this.emitFile({ type: 'asset', fileName: 'build-settings.json', source });
    },
  };
}
