import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { compileAtOnce } from './compile-at-once.ts';
import { pageHead } from './page-head.ts';
import { sampleDocuments } from './sample-documents.ts';
import { standaloneSettings } from './standalone-settings.ts';
import { viewerEngines } from './viewer-engines.ts';

const pages = ['workspace', 'auth', 'project-launcher', 'team-admin', 'code', 'app-update'];

/** `--mode development` adds `gallery.html`, which shows components, viewers and whole views without the application. */
export default defineConfig(({ mode }) => ({
  root: pathOf('.'),
  // The pages are served from the root of their own scheme, and from a guarded folder on machines without it.
  base: './',
  plugins: [
    react(),
    pageHead(),
    viewerEngines(),
    compileAtOnce(),
    mode === 'development' && [standaloneSettings(), sampleDocuments()],
  ],
  build: {
    outDir: 'dist',
    emptyOutDir: true,
    target: 'esnext',
    // The engines of the viewers are large, and come when a document needs them.
    chunkSizeWarningLimit: Infinity,
    license: { fileName: 'third-party-notices.md' },
    rolldownOptions: {
      input: (mode === 'development' ? [...pages, 'gallery'] : pages).map((page) => pathOf(`${page}.html`)),
      output: {
        codeSplitting: {
          groups: [
            { name: 'react', test: /[\\/]node_modules[\\/](?:react|react-dom|scheduler)[\\/]/, priority: 1 },
            // The tables of both languages, with the instance that looks texts up, ready before any page starts.
            { name: 'texts', test: /[\\/]shared[\\/](?:src[\\/])?i18n[\\/]/, priority: 1 },
            // What most pages share, in one file in place of a dozen small ones that each delay the start.
            { name: 'common', test: /[\\/]renderer[\\/]src[\\/]shared[\\/]/, minShareCount: 4 },
          ],
        },
      },
    },
  },
}));

function pathOf(name: string): string {
  return fileURLToPath(new URL(name, import.meta.url));
}
