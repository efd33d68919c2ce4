import { globSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import type { Plugin } from 'vite';

const { resolve } = createRequire(import.meta.url);
const folderOf = (name: string) => dirname(resolve(`${name}/package.json`));

const [pdf, recogniser, recogniserCore] = ['pdfjs-dist', 'tesseract.js', 'tesseract.js-core'].map(folderOf);

/** What the PDF library and the text recogniser load by name while they run: the folder beside the pages, and where it comes from. */
const sources: [folder: string, from: string, pattern: string][] = [
  ['pdf/cmaps', join(pdf as string, 'cmaps'), '*.bcmap'],
  ['pdf/standard_fonts', join(pdf as string, 'standard_fonts'), '*.{pfb,ttf}'],
  ['pdf/wasm', join(pdf as string, 'wasm'), '*.{wasm,js}'],
  ['pdf/iccs', join(pdf as string, 'iccs'), '*.icc'],
  ['ocr', join(recogniser as string, 'dist'), 'worker.min.js'],
  ['ocr', recogniserCore as string, 'tesseract-core*-lstm.wasm.js'],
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
