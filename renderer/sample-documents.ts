import { globSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { Plugin } from 'vite';

const folder = fileURLToPath(new URL('../service/samples/', import.meta.url));

/** Lays the local service's sample documents beside the pages, for those that show viewers without a service. */
export function sampleDocuments(): Plugin {
  return {
    name: 'sample-documents',
    configureServer(server) {
      server.middlewares.use('/samples/', (request, response, next) => {
        const path = decodeURIComponent(request.url?.slice(1) ?? '');
        if (!globSync('**/*.*', { cwd: folder }).includes(path)) return next();
        response.end(readFileSync(folder + path));
      });
    },
    generateBundle() {
      for (const path of globSync('**/*.*', { cwd: folder })) {
        const fileName = `samples/${path.replaceAll('\\', '/')}`;
        this.emitFile({ type: 'asset', fileName, source: readFileSync(folder + path) });
      }
    },
  };
}
