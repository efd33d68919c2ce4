import { globSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import type { Plugin } from 'vite';

const { resolve } = createRequire(import.meta.url);
const folderOf = (name: string) => dirname(resolve(`${name}/package.json`));

/** What the engines load by name while they run: the folder beside the pages, where its files come from, and which. */
const sources: [folder: string, from: string, files: string][] = [
  // With their licences. Pages may load fonts and pictures only from among their assets.
  ...['cmaps', 'standard_fonts', 'wasm', 'iccs'].map((part): [string, string, string] => [
    `assets/pdf/${part}`,
    join(folderOf('pdfjs-dist'), part),
    '*',
  ]),
  ['assets/pdf/images', join(folderOf('pdfjs-dist'), 'web/images'), 'annotation-*.svg'],
  ['ocr', join(folderOf('tesseract.js'), 'dist'), 'worker.min.js'],
  ['ocr', folderOf('tesseract.js-core'), 'tesseract-core*-lstm.wasm.js'],
  ...['eng', 'kor'].map((language): [string, string, string] => [
    'ocr',
    join(folderOf(`@tesseract.js-data/${language}`), '4.0.0_best_int'),
    '*.gz',
  ]),
];

/** Delivers the engines of the document viewers with the pages. */
export function viewerEngines(): Plugin {
  const files = new Map(
    sources.flatMap(([folder, from, pattern]) =>
      globSync(pattern, { cwd: from }).map((name) => [`${folder}/${name}`, join(from, name)]),
    ),
  );
  return {
    name: 'viewer-engines',
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const file = files.get(request.url?.slice(1).replace(/\?.*$/, '') ?? '');
        if (!file) return next();
        if (file.endsWith('.js')) response.setHeader('Content-Type', 'text/javascript');
        response.end(readFileSync(file));
      });
    },
    generateBundle() {
      for (const [fileName, file] of files) {
        this.emitFile({ type: 'asset', fileName, source: readFileSync(file) });
      }
    },
  };
}
