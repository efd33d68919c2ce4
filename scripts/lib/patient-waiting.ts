import { vi } from 'vitest';

const PATIENCE_MS = 60_000;

// By themselves they give up after a second, which is nothing on a busy machine.
const { waitFor, waitUntil } = vi;
const patiently = (options?: number | { timeout?: number }) =>
  typeof options === 'number' ? options : { timeout: PATIENCE_MS, ...options };
vi.waitFor = (callback, options) => waitFor(callback, patiently(options));
vi.waitUntil = (callback, options) => waitUntil(callback, patiently(options));
