/**
 * Named by `--import`, lets Node.js run an Electron application: see `electron.ts`. In plain JavaScript the start is
 * quicker: the other files come compiled from the cache, and Node.js need not load its TypeScript compiler.
 */
import { enableCompileCache } from 'node:module';
import { isMainThread } from 'node:worker_threads';
import './stand-in.mjs';

enableCompileCache();
// Node.js loads this into every thread that the application starts, too.
if (isMainThread) await import('./launch.ts');
